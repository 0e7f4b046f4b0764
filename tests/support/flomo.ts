import JSZip from "jszip";

/** A picture of one pixel that a browser can draw. */
export const PIXEL = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

/** One note of an export's page; `content` and `files` are HTML. */
export const memo = (time: string, content: string, files = "") => `
  <div class="memo">
    <div class="time">${time}</div>
    <div class="content">${content}</div>
    <div class="files">${files}</div>
  </div>`;

export const pageOf = (memos: string[]) =>
  `<!DOCTYPE html><html><head><meta charset="utf-8"><title>flomo</title></head>
  <body><div class="memos">${memos.join("")}</div><script>document.title = "脚本"</script></body></html>`;

export function zipOf(files: Record<string, string | Buffer>) {
  const zip = new JSZip();
  for (const [path, content] of Object.entries(files)) zip.file(path, content, { createFolders: false });
  return zip.generateAsync({ type: "nodebuffer", compression: "DEFLATE" });
}

/** An export with its page and, beside that, the files under their paths. */
export const exportOf = (memos: string[], files: Record<string, string | Buffer> = {}) =>
  zipOf({
    "flomo@陈雨/陈雨的笔记.html": pageOf(memos),
    ...Object.fromEntries(Object.entries(files).map(([path, content]) => [`flomo@陈雨/${path}`, content])),
  });

export function importForm(archive: Buffer, isPreview: boolean) {
  const form = new FormData();
  form.set("archive", new File([new Uint8Array(archive)], "flomo.zip"));
  form.set("preview", String(isPreview));
  return form;
}
