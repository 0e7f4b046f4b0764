/*
 * Runs translate under different stored locales to pin down its fallbacks: to Chinese without a
 * stored locale, to English for a missing entry, and to the last segment of an unknown key.
 */
import { afterEach, expect, test, vi } from "vitest";
import { translate } from ".";

afterEach(() => vi.unstubAllGlobals());

test.each([
  [null, "common.mail.selected", { count: 3 }, "已选择 3 项"],
  ["zh_TW", "common.mail.selected", {}, " selected"],
  ["zh_CN", "common.unifiedInbox.retry", {}, "Try again"],
  ["zh_CN", "common.notes.noteCount", {}, "添加笔记"],
  ["zh_CN", "common.notes.noteCount", { count: 1 }, "1 条笔记"],
  ["de", "common.mail.replies", { count: 1 }, "1 reply"],
  ["no locale!", "common.mail.replies", { count: 1 }, "1 replies"],
  ["en", "common.notes.noMatchingNotes", { query: "$& {count}" }, 'No notes matching "$& {count}"'],
  ["en", "common.actions", {}, "common.actions"],
  ["en", "common.mail.archive.deeper", {}, "deeper"],
])("under %s, %s with %o", (locale, key, blanks, text) => {
  // The stub answers every storage key with the row's locale; null stands for nothing stored. "no
  // locale!" makes Intl.PluralRules throw, so a count of 1 gets the "other" form, "1 replies".
  vi.stubGlobal("localStorage", { getItem: () => locale });
  expect(translate(key, blanks)).toBe(text);
});
