import { expect, test } from "vitest";
import { isHigherVersion } from "./about/update-check";
import { checkNewPassword } from "./account/checkNewPassword";
import { checkArchive } from "./features/flomo/import-rules";
import { readAddress } from "./readAddress";

test.each([
  ["tab=", "system", undefined],
  ["tab=constructor&module=mail", "system", undefined],
  ["tab=data", "system", undefined],
  ["tab=sidebar", "system", "system-navigation"],
  ["tab=ai", "features", "feature-ai"],
  ["tab=mail&module=calendar", "features", "feature-calendar"],
  ["tab=about&module=mail", "about", undefined],
])("the address %s shows %s", (query, key, anchor) => {
  expect(readAddress(new URLSearchParams(query))).toMatchObject({ tab: { key }, anchor });
});

test("the former tab of the connectors passes its service on", () => {
  const forwardOf = (query: string) => readAddress(new URLSearchParams(query)).forward;
  expect(forwardOf("tab=integrations&service=")).toBe("/agent?section=connectors");
  expect(forwardOf("tab=integrations&service=a+%26b")).toBe("/agent?section=connectors&service=a%20%26b");
});

test.each([
  ["", "12345678", "12345678", "请填写所有密码字段"],
  ["old", "short", "other", "两次输入的新密码不一致"],
  [" ", "1234567", "1234567", "新密码至少8位"],
  ["12345678", "12345678", "12345678", "新密码不能与当前密码相同"],
])("a password change from '%s' to '%s' is refused", (current_password, new_password, again, message) => {
  expect(() => checkNewPassword({ current_password, new_password, confirm_new_password: again })).toThrow(
    message,
  );
});

test("an archive is judged by its last ending and its size", () => {
  const most = 100 * 1024 * 1024;
  expect(() => checkArchive({ name: "A.ZIP", size: most })).not.toThrow();
  expect(() => checkArchive({ name: "a.zip.txt", size: 1 })).toThrow(".zip 压缩包");
  expect(() => checkArchive({ name: "a.zip", size: most + 1 })).toThrow("超过 100 MB");
});

test.each([
  ["13.28", "13.28.0", false],
  ["13.28.0.1", "13.28", true],
  ["13.100", "13.28.1", true],
  ["13.x.9", "13.1.0", false],
])("%s is higher than %s: %s", (candidate, running, expected) => {
  expect(isHigherVersion(candidate, running)).toBe(expected);
});
