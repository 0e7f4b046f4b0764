/*
 * Takes one note through long chains of actions in the browser and checks after each stretch that
 * its text has survived. The first test goes through template, history, tags, trash and the
 * knowledge inbox, typing right before the note is moved so that unsaved words are at stake. The
 * second composes text as an input method does while saves are held back or cut off. Both compare
 * the editor with what the backend returns.
 */
import type { Page, Route } from "@playwright/test";
import type { CloudNote } from "common/cloud-notes";
import { expect, test } from "./support/test";

/**
 * Exact, because one name can contain another: 恢复 would also match a button called 恢复此版本.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

async function fromMoreMenu(page: Page, name: string) {
  await button(page, "更多笔记操作").click();
  await page.getByRole("menuitem", { name }).click();
}

test("a note takes a template, goes back a version, is filed, trashed, restored and handed over", async ({
  page,
  backend,
  account,
}) => {
  const { id } = await backend.call<CloudNote>(account, "/cloud-notes", { title: "第一章", content: "清晨" });
  const stored = () => backend.call<CloudNote>(account, `/cloud-notes/${id}`);
  const body = page.locator("#cloud-note-rich-editor");
  const row = page.locator("li[data-note-id]");
  // Without a listener Playwright dismisses dialogs, which would cancel any action that asks for
  // confirmation.
  page.on("dialog", (dialog) => dialog.accept());
  await page.goto(`/#/cloud-notes?note=${id}`);

  await fromMoreMenu(page, "笔记模板");
  await page.getByRole("button", { name: /^会议纪要/ }).click();
  await expect(body).toContainText("清晨会议主题");
  await fromMoreMenu(page, "历史版本");
  await button(page, "与当前对比").click();
  await button(page, "恢复此版本").click();
  await expect(body).toHaveText("清晨");
  // Restoring does not erase what it replaces: the text with the template now stands in the
  // history, ahead of the older 清晨.
  expect(await backend.call(account, `/cloud-notes/${id}/history`)).toMatchObject([
    { content: expect.stringContaining("会议主题") },
    { content: "清晨" },
  ]);

  await row.click({ button: "right" });
  const tagField = page.getByRole("menu", { name: "整理云笔记" }).getByLabel("添加标签");
  await tagField.fill("xiao");
  // This is the Enter that confirms a candidate in an input method. It must leave the half-spelled
  // word in the field; only the plain Enter further down makes a tag.
  await tagField.dispatchEvent("keydown", { key: "Enter", isComposing: true });
  await expect(tagField).toHaveValue("xiao");
  await tagField.fill("小说");
  await tagField.press("Enter");
  await expect(row).toContainText("#小说");

  await body.press("ControlOrMeta+End");
  // The note is trashed straight after this, with no wait for a save, so the words come back from
  // the trash only if the move stores them first.
  await page.keyboard.insertText("有雾");
  await fromMoreMenu(page, "移入回收站");
  await expect(row).toHaveCount(0);
  await button(page, "回收站").click();
  await button(page, "恢复").click();
  await expect(page.getByText("回收站是空的")).toBeVisible();
  expect(await stored()).toMatchObject({ content: expect.stringMatching(/^清晨有雾\s*$/), tags: ["小说"] });

  await page.getByRole("button", { name: "全部笔记" }).click();
  await row.click();
  await body.press("ControlOrMeta+End");
  await page.keyboard.insertText("，很浓");
  await fromMoreMenu(page, "送入知识整理");
  await expect(page.getByText("已送入知识整理收集箱")).toBeVisible();
  expect((await stored()).content).toContain("清晨有雾，很浓");
  await fromMoreMenu(page, "打开知识整理");
  await expect(page).toHaveURL(/knowledge/);
});

test("an input method against a slow server, then none, loses no character", async ({
  page,
  backend,
  account,
}) => {
  const { id } = await backend.call<CloudNote>(account, "/cloud-notes", { title: "第一章", content: "起" });
  const body = page.locator("#cloud-note-rich-editor");
  const address = `**/api/cloud-notes/${id}`;
  // Playwright's keyboard cannot leave a composition open, so the DevTools protocol, which
  // Chromium offers, sets the unfinished text and commits it.
  const input = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    input.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  const commit = (text: string) => input.send("Input.insertText", { text });
  page.on("dialog", (dialog) => dialog.accept());
  await page.goto(`/#/cloud-notes?note=${id}`);
  await body.press("ControlOrMeta+End");

  // The answer to a save arrives in the middle of the next word.
  const held = new Promise<Route>((resolve) => page.route(address, resolve, { times: 1 }));
  await compose("qing");
  await commit("清晨");
  // The first request to the note hangs here until `continue` is called, which leaves time to
  // begin the next word. `times: 1` lets later requests through.
  const save = await held;
  await compose("you");
  await Promise.all([page.waitForResponse(address), save.continue()]);
  await compose("youwu");
  await commit("有雾");

  // From here on no save gets out, so 很浓 exists only on this device.
  await page.route(address, (route) =>
    route.request().method() === "PUT" ? route.abort() : route.continue(),
  );
  await compose("hen");
  await commit("很浓");
  await expect(body).toHaveText("起清晨有雾很浓");
  // The route still cuts saves while the page reloads, so the last word has to come from what the
  // browser kept. Only then is the way to the server opened again.
  await page.reload();
  await page.unrouteAll();
  await page.locator("li[data-note-id]").click();
  await expect
    .poll(() => backend.call(account, `/cloud-notes/${id}`))
    .toMatchObject({ content: "起清晨有雾很浓" });
});
