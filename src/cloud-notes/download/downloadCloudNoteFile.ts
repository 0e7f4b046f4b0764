/*
 * Turns the draft of the open note into a saved file and tells the outcome in toasts, failures
 * included. The text comes from the Markdown, or from the cleaned HTML when there is none, and
 * gets the title as its heading. The code for archives is loaded only when an image may be shown.
 */
import type { CloudNoteSnapshot } from "common/cloud-notes";
import { downloadBlob } from "@/core/format";
import { messageOf } from "@/core/messageOf";
import type { ToastContext } from "@/core/ui";
import { noteFileName } from "./file-names";
import { hasImageTag, mayShowImages, oneLine, plainDownload } from "./plain-download";

async function cleaned(html: string) {
  // Empty HTML is returned at once, without loading the sanitiser.
  return html && (await import("@/core/markdown/sanitise")).sanitizeLegacyNoteHtml(html);
}

async function prepare(title: string, { content, content_html: html }: CloudNoteSnapshot) {
  const withTitle = (body: string) => `# ${oneLine(title)}\n\n${body}\n`;
  const name = noteFileName(title);
  const markdown = withTitle(content || (await cleaned(html)));
  if (!mayShowImages(markdown) && !hasImageTag(html)) return plainDownload(markdown, name);
  const { prepareCloudNoteDownload } = await import("./download-images");
  // The HTML carries the same heading as the text, since it may take its place as a whole.
  return prepareCloudNoteDownload(
    markdown,
    name,
    hasImageTag(html) ? withTitle(await cleaned(html)) : undefined,
  );
}

/** Saves what the editor holds as a Markdown file, or with its images as an archive. */
export async function downloadCloudNoteFile(draft: CloudNoteSnapshot, toast: ToastContext) {
  const title = draft.title.trim() || "无标题";
  try {
    const { blob, filename, imageCount, externalFailures } = await prepare(title, draft);
    downloadBlob(blob, filename);
    toast.success(`已下载「${title}」${imageCount ? `和 ${imageCount} 张图片，解压后打开笔记即可查看` : ""}`);
    if (externalFailures) toast.info(`${externalFailures} 张外链图片未能打包，已保留原链接，查看时仍需联网`);
  } catch (error) {
    toast.error(messageOf(error, "下载笔记失败"));
  }
}
