import { expect, test } from "./support/test";

const PIXEL =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

test("dropped files arrive without replacing selected text", async ({ page, account }) => {
  const headers = { Authorization: `Bearer ${account.token}` };
  const data = { title: "书稿", content: "留下的字" };
  const { id } = await (await page.request.post("/api/cloud-notes", { headers, data })).json();
  const stored = async () =>
    (await (await page.request.get(`/api/cloud-notes/${id}`, { headers })).json()).content;
  await page.goto(`/#/cloud-notes?note=${id}`);
  const body = page.locator("#cloud-note-rich-editor");

  for (const [name, type, bytes] of [
    ["图.png", "image/png", PIXEL],
    ["稿.pdf", "application/pdf", btoa("%PDF-1.4\n%%EOF")],
  ] as const) {
    await body.press("ControlOrMeta+a");
    await body.evaluate(
      (editor, { name, type, bytes }) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(
          new File([Uint8Array.from(atob(bytes), (c) => c.charCodeAt(0))], name, { type }),
        );
        editor.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
      },
      { name, type, bytes },
    );
    await expect.poll(stored).toContain(name);
    expect(await stored()).toContain("留下的字");
  }
  await page.reload();
  await expect(body).toContainText("稿.pdf");
  await expect(body.getByAltText("图.png")).toHaveJSProperty("naturalWidth", 1);
});
