/*
 * Both tests edit the profile dialog and then read /auth/me, so that the stored user is compared
 * and not just the screen. The first is one long path in which each step needs the one before: an
 * unsaved name, a refused file, a saved picture, its removal. The second changes the profile from
 * elsewhere while the dialog is open.
 */
import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import type { Account } from "./support/backend";
import { expect, test } from "./support/test";

const icon = (file: string, mimeType: string) => ({
  name: file,
  mimeType,
  buffer: readFileSync(new URL(`../public/icons/${file}`, import.meta.url)),
});

/**
 * Finds the button by the username, so it has to run before a display name is saved. The locator
 * it returns is looked up anew at each use and still serves after a reload.
 */
async function openProfile(page: Page, account: Account) {
  await page.goto("/");
  await page.getByRole("button", { name: account.user.username }).click();
  return page.getByRole("dialog", { name: "个人信息" });
}

test("a user changes the picture and the name, and is asked before losing them", async ({
  page,
  backend,
  account,
}) => {
  const dialog = await openProfile(page, account);
  await dialog.getByLabel("显示名称").fill("梅子");

  const asked: string[] = [];
  // With a listener present Playwright no longer closes dialogs itself, so this one must answer or
  // the page hangs. Dismissing means no, and the edit stays.
  page.on("dialog", (question) => {
    asked.push(question.message());
    question.dismiss();
  });
  await page.keyboard.press("Escape");
  await expect(dialog).toBeVisible();
  expect(asked).toEqual(["个人信息尚未保存，确定放弃修改吗？"]);

  const chooser = dialog.getByLabel("选择头像图片");
  await chooser.setInputFiles(icon("tavi.svg", "image/svg+xml"));
  await expect(page.getByRole("alert")).toHaveText("请选择 PNG、JPG 或 WebP 图片");
  await expect(dialog.getByRole("img")).toHaveCount(0);
  await chooser.setInputFiles(icon("tavi-192.png", "image/png"));
  await expect(dialog.getByRole("img", { name: "梅子的头像" })).toBeVisible();
  await dialog.getByRole("button", { name: "保存" }).click();
  await expect(dialog).toBeHidden();

  const profile = page.getByRole("button", { name: "梅子" });
  await expect(profile.getByRole("img", { name: "梅子的头像" })).toBeVisible();
  // Its letter would show through a transparent picture.
  await expect(profile.getByText("梅", { exact: true })).toHaveCount(0);
  // After this the picture comes from what was saved, not from the state of the page.
  await page.reload();
  await profile.click();
  await dialog.getByRole("button", { name: "移除" }).click();
  await dialog.getByRole("button", { name: "保存" }).click();
  await expect(dialog).toBeHidden();
  await expect(profile.getByRole("img")).toHaveCount(0);
  await expect(profile.getByText("梅", { exact: true })).toBeVisible();
  const { user } = await backend.call<{ user: object }>(account, "/auth/me");
  expect(user).toMatchObject({ display_name: "梅子", avatar: null });
});

test("a changed name leaves alone what another device has changed since the page was opened", async ({
  page,
  backend,
  account,
}) => {
  const dialog = await openProfile(page, account);
  const avatar = `data:image/png;base64,${icon("tavi-192.png", "").buffer.toString("base64")}`;
  // The open dialog still holds the old values here. Were they all sent on saving, the new avatar
  // and email would be overwritten.
  await backend.call(account, "/auth/profile", { avatar, email: "mei@example.com" }, "PUT");
  await dialog.getByLabel("显示名称").fill("梅子");
  await dialog.getByRole("button", { name: "保存" }).click();
  await expect(dialog).toBeHidden();
  const { user } = await backend.call<{ user: object }>(account, "/auth/me");
  expect(user).toMatchObject({ display_name: "梅子", avatar, email: "mei@example.com" });
});
