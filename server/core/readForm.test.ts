/*
 * Sends a form through the platform's own FormData encoder and reads it back with readForm, then
 * checks that broken input rejects.
 */
import { expect, test } from "vitest";
import { readForm } from "./readForm";

test("a browser's form keeps every sign of its names, texts and files", async () => {
  // The quotes and the line break travel as %22 and %0A and are decoded again, while the typed %25
  // must stay as it is.
  const name = '会议 "纪要"\n%25.md';
  const content = "一\r\n\r\n--二\r\n";
  const form = new FormData();
  form.set("file", new File([content], name, { type: "text/markdown" }));
  form.set("empty", new File([], ""));
  form.set("preview", "否");
  const sent = new Response(form);
  const { files, texts } = await readForm(
    Buffer.from(await sent.arrayBuffer()),
    sent.headers.get("Content-Type") ?? "",
  );
  expect(files.get("file")).toEqual({ name, type: "text/markdown", bytes: Buffer.from(content) });
  expect(files.get("empty")?.bytes.length).toBe(0);
  expect(texts).toEqual(new Map([["preview", "否"]]));
});

test.each(["", "text/plain", "multipart/form-data", "multipart/form-data; boundary=x"])(
  "what is no whole form is refused: %s",
  async (type) => {
    // Only the last type gets as far as this body, whose closing boundary never comes.
    const body = '--x\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\ncut off';
    await expect(readForm(Buffer.from(body), type)).rejects.toThrow();
  },
);
