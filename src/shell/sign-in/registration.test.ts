/*
 * Checks the faults reported for a registration and the choice of the page to return to, both as
 * tables of input and expected result.
 */
import { expect, it } from "vitest";
import { registrationFault } from "./registration";
import { returnTarget } from "./returnTarget";

/**
 * Passes as it stands, with a password of just the 8 characters required. Each row changes what it
 * needs to break one rule.
 */
const good = { username: "mei_1", email: "", password: "12345678", confirmation: "12345678" };

it.each([
  [{}, undefined],
  [{ email: "a.b@c.cn" }, undefined],
  [{ username: "me" }, "用户名至少需要 3 个字符"],
  [{ username: "a".repeat(21) }, "用户名不能超过 20 个字符"],
  [{ username: "小梅梅" }, "用户名只能包含字母、数字和下划线"],
  [{ email: "mei@localhost" }, "请输入有效的邮箱地址"],
  [{ email: "mei @a.cn" }, "请输入有效的邮箱地址"],
  [{ password: "1234567", confirmation: "" }, "密码至少需要 8 个字符"],
  [{ confirmation: "12345679" }, "两次输入的密码不一致"],
])("checks the registration %j: %s", (changes, fault) => {
  expect(registrationFault({ ...good, ...changes })).toBe(fault);
});

// A path with two leading slashes would name another host, hence the landing page.
it.each([
  [{ from: { pathname: "/todos", search: "?view=week" } }, "/todos?view=week"],
  [{ from: { pathname: "/notes" } }, "/notes"],
  [{ from: { pathname: "//elsewhere.example" } }, "/agent"],
  [{ from: { pathname: "notes" } }, "/agent"],
  [null, "/agent"],
])("returns with %j to %s", (state, target) => {
  expect(returnTarget(state)).toBe(target);
});
