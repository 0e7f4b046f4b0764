import type { Route } from "@playwright/test";
import { expect, test } from "./support/test";

const PIXEL =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

test("dropped files arrive where they fall and replace no text; a resize can be undone", async ({
  page,
  account,
}) => {
  const headers = { Authorization: `Bearer ${account.token}` };
  const data = { title: "书稿", content: "留下的字\n\n末行" };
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
        const { left, top } = (editor.firstElementChild ?? editor).getBoundingClientRect();
        const point = { clientX: left + 1, clientY: top + 10 };
        editor.dispatchEvent(
          new DragEvent("drop", { dataTransfer, ...point, bubbles: true, cancelable: true }),
        );
      },
      { name, type, bytes },
    );
    await expect.poll(stored).toContain(name);
    expect(await stored()).toMatch(/\)留下的字\n\n末行$/);
  }
  await page.reload();
  await expect(body).toContainText("稿.pdf");
  await expect(body.getByAltText("图.png")).toHaveJSProperty("naturalWidth", 1);

  const image = body.getByAltText("图.png");
  await body.locator('[data-resize-handle="bottom-right"]').hover();
  await page.mouse.down();
  await page.mouse.move(1200, 500);
  await page.mouse.up();
  await expect(image).not.toHaveCSS("width", "1px");
  await page.getByRole("button", { name: "撤销" }).click();
  await expect(image).toHaveCSS("width", "1px");
});

test("pictures that are copied from other pages of one's own are stored with the note", async ({
  page,
  backend,
  account,
}) => {
  const { id } = await backend.call<{ id: number }>(account, "/cloud-notes", { title: "书稿", content: "" });
  const stored = async () =>
    (await backend.call<{ content: string }>(account, `/cloud-notes/${id}`)).content.replace(
      /uploads\/\w+/g,
      "uploads/…",
    );
  await page.goto(`/#/cloud-notes?note=${id}`);
  const body = page.locator("#cloud-note-rich-editor");
  await body.click();
  await body.evaluate((editor, base64) => {
    const bytes = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0));
    // The mail assistant shows a mail's pictures from such an address.
    const memory = URL.createObjectURL(new Blob([bytes], { type: "image/png" }));
    const clipboardData = new DataTransfer();
    const addresses = [memory, `${location.origin}/favicon.svg`, "https://elsewhere.test/a.png"];
    const pictures = addresses.map((address, at) => `<img src="${address}" alt="${at}">`);
    clipboardData.setData("text/html", `<p>甲${pictures.join("乙")}丙</p>`);
    editor.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, PIXEL);
  await page.keyboard.insertText("丁");
  await expect.poll(stored).toBe("甲![0](/uploads/….png)乙乙![2](https://elsewhere.test/a.png)丙丁");
  await expect(body.getByAltText("0")).toHaveJSProperty("naturalWidth", 1);
});

for (const mode of ["rich text", "source"]) {
  test(`a picture that arrives in the ${mode} while the title is written takes none of its letters`, async ({
    page,
    account,
  }) => {
    const headers = { Authorization: `Bearer ${account.token}` };
    const data = { title: "", content: "首段" };
    const { id } = await (await page.request.post("/api/cloud-notes", { headers, data })).json();
    const stored = async () => (await page.request.get(`/api/cloud-notes/${id}`, { headers })).json();
    await page.goto(`/#/cloud-notes?note=${id}`);
    const text = page.locator(mode === "source" ? "#cloud-note-source" : "#cloud-note-rich-editor");
    if (mode === "source") {
      await page.getByRole("button", { name: "更多笔记操作" }).click();
      await page.getByRole("menuitem", { name: "Markdown 源码" }).click();
    }
    await text.press("ControlOrMeta+End");
    const insertPicture = async (name: string) => {
      const upload = new Promise<Route>((resolve) => page.route("**/notes/upload", resolve, { times: 1 }));
      const chooser = page.waitForEvent("filechooser");
      await page.getByRole("button", { name: "插入图片" }).click();
      await (await chooser).setFiles({ name, mimeType: "image/png", buffer: Buffer.from(PIXEL, "base64") });
      return upload;
    };
    const upload = await insertPicture("late.png");
    await page.getByLabel("笔记名称").click();
    await page.keyboard.type("Ti");
    await upload.continue();
    await expect.poll(async () => (await stored()).content).toMatch(/^首段\s*!\[late.png\]\(\S+\)$/);
    await page.keyboard.type("tle");
    await expect.poll(async () => (await stored()).title).toBe("Title");

    // Who waits in the text has the caret behind the picture.
    await text.press("ControlOrMeta+End");
    await (await insertPicture("next.png")).continue();
    await expect.poll(async () => (await stored()).content).toContain("next.png");
    await page.keyboard.type("xy");
    await expect.poll(async () => (await stored()).content).toMatch(/\[next.png\]\(\S+\)\s*xy$/);
  });
}

test("an image whose upload outlasts its editor is told of", async ({ page, account }) => {
  const headers = { Authorization: `Bearer ${account.token}` };
  const write = async (title: string) =>
    (await page.request.post("/api/cloud-notes", { headers, data: { title, content: title } })).json();
  await write("别篇");
  await page.goto(`/#/cloud-notes?note=${(await write("书稿")).id}`);
  const upload = new Promise<Route>((resolve) => page.route("**/notes/upload", resolve));

  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "插入图片" }).click();
  await (await chooser).setFiles({
    name: "图.png",
    mimeType: "image/png",
    buffer: Buffer.from(PIXEL, "base64"),
  });
  await page.locator("[data-note-id]").getByText("别篇").first().click();
  await expect(page.locator("#cloud-note-rich-editor")).toHaveText("别篇");
  await (await upload).continue();
  await expect(page.getByText("图片「图.png」未能插入")).toBeVisible();
  await expect(page.getByAltText("图.png")).toHaveCount(0);
});
