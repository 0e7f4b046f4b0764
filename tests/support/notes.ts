import type { Page } from "@playwright/test";
import type { QuickNote } from "common/notes";
import type { Account, Backend } from "./backend";
import { expect, test } from "./test";

export const composer = (page: Page) => page.getByRole("textbox", { name: "记录随手记" });

/** The body of a note in the stream or the review, by the beginning of its text. */
export const card = (page: Page, beginning: string) => page.getByLabel(`打开随手记 ${beginning}`);

export const write = (backend: Backend, account: Account, content: string) =>
  backend.call<QuickNote>(account, "/notes", { content });

/** The texts that the server holds, newest first. */
export async function contents(backend: Backend, account: Account) {
  const notes = await backend.call<QuickNote[]>(account, "/notes");
  return notes.map(({ content }) => content);
}

/** Opens a note's edit panel and gives its editor. An edit that was not stored may open the panel by itself. */
export async function edit(page: Page, beginning: string) {
  const editor = page.getByRole("textbox", { name: "编辑随手记" });
  const opener = page.getByRole("button", { name: "编辑原记录" });
  await card(page, beginning).press("Enter");
  await expect(opener.or(editor)).toBeVisible();
  if (await opener.isVisible()) await opener.click();
  return editor;
}

/** Pastes a small picture where the cursor is. */
export const pasteImage = (page: Page) =>
  page.evaluate(async () => {
    const canvas = document.createElement("canvas");
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([blob ?? ""], "截图.png", { type: "image/png" }));
    const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(paste);
  });

/** Downloads the stream and gives the path of the file. */
export async function exportAs(page: Page, format: "Markdown" | "HTML") {
  const formats = page.getByRole("group", { name: "导出格式" });
  if ((await formats.count()) === 0) await page.getByRole("button", { name: "导出记录" }).click();
  const download = page.waitForEvent("download");
  await formats.getByRole("button", { name: format }).click();
  const file = await download;
  expect(file.suggestedFilename()).toMatch(/^随手记-\d{4}-\d\d-\d\d-\d{4}\.(md|html)$/);
  const path = test.info().outputPath(file.suggestedFilename());
  await file.saveAs(path);
  return path;
}
