/*
 * Covers the two helpers that sort out a caught value: turning anything thrown into an `Error`,
 * and telling a missing client file from other failures by its message.
 */
import { expect, test } from "vitest";
import { isChunkLoadError, toError } from "./errors";

test("whatever is thrown becomes an error that says what it was", () => {
  const circular: Record<string, unknown> = {};
  circular.self = circular;
  // The last two share the fallback text for different reasons: `JSON.stringify` returns undefined
  // for undefined, but throws on a circular object.
  const thrown = ["保存失败", { code: 7 }, undefined, circular];
  expect(thrown.map((value) => toError(value).message)).toEqual([
    "保存失败",
    '{"code":7}',
    "未知页面错误",
    "未知页面错误",
  ]);
  // A real error must come back as the same object, which keeps its stack and type.
  const error = new TypeError("x");
  expect(toError(error)).toBe(error);
});

test.each([
  ["Failed to fetch dynamically imported module: https://work.example/assets/a.js", true],
  ["error loading dynamically imported module: https://work.example/assets/a.js", true],
  ["Importing a module script failed.", true],
  ["Unable to preload CSS for /assets/a.css", true],
  ["Loading chunk 12 failed.", true],
  ["Failed to fetch", false],
  ["Cannot read properties of undefined", false],
])("%s: a missing file is %s", (message, expected) => {
  expect(isChunkLoadError(new Error(message))).toBe(expected);
});
