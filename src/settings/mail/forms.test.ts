/*
 * Tests the form helpers for accounts and rules without rendering anything: incomplete input is
 * refused with the expected message, a preset replaces the servers, and ports fall back to
 * defaults.
 */
import { expect, test } from "vitest";
import { BLANK_ACCOUNT, checkedAccount, readPort, withPreset } from "./accounts/account-form";
import { presetOf } from "./accounts/presets";
import { BLANK_RULE, checkedRule } from "./rules/rule-form";

/**
 * Passes the check as it stands, so a case that overrides one field fails because of that field.
 * The spaces around the address are there to be trimmed.
 */
const TYPED = { ...BLANK_ACCOUNT, email: " me@qq.com ", password: "code", imap_host: "a", smtp_host: "b" };

test.each([
  [{ email: "me@" }, "请输入有效的邮箱地址"],
  [{ email: "me@qq" }, "请输入有效的邮箱地址"],
  [{ email: "m e@qq.com" }, "请输入有效的邮箱地址"],
  [{ smtp_host: " " }, "请填写邮箱地址、授权码和服务器信息"],
])("an account with %j is not sent", (fields, message) => {
  expect(() => checkedAccount({ ...TYPED, ...fields })).toThrow(message);
});

test("a preset replaces the servers that were typed, and keeps address and code", () => {
  expect(checkedAccount(withPreset({ ...TYPED, imap_port: 143 }, presetOf("qq")))).toMatchObject({
    provider: "qq",
    email: "me@qq.com",
    username: "me@qq.com",
    password: "code",
    imap_host: "imap.qq.com",
    imap_port: 993,
    smtp_port: 465,
  });
  // Empty text parses to NaN and "0" to 0. Both are falsy, so the field's default steps in: 993
  // for IMAP and 587 for SMTP. 25 is kept.
  expect([readPort("", "imap_port"), readPort("0", "smtp_port"), readPort("25", "smtp_port")]).toEqual([
    993, 587, 25,
  ]);
});

test.each([
  [{ name: "  " }, "请填写规则名称和完整触发条件"],
  [{ condition_value: " " }, "请填写规则名称和完整触发条件"],
  [{ action: "auto_classify" }, "请选择要指定的分类"],
] as const)("a rule with %j is not sent", (fields, message) => {
  expect(() => checkedRule({ ...BLANK_RULE, name: "规则", condition_value: "周报", ...fields })).toThrow(
    message,
  );
});
