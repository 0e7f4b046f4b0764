import { defaultMailCategories } from "common/webmail-settings";
import { afterEach, expect, test, vi } from "vitest";
import { setPageUser } from "../page-user";
import {
  buildCategorySearch,
  parseCategoryParam,
  stripCategorySearches,
  toggleCategory,
  withCategorySearch,
} from "./category-queries";
import { highlightKeyword } from "./highlightKeyword";
import { addRecentSearch, loadActiveFilters, loadRecentSearches } from "./stored-searches";

const searchOf = (...ids: string[]) => buildCategorySearch(ids, defaultMailCategories);
const I = "is:important NOT is:sent NOT is:draft";
const P = "is:personal NOT is:sent NOT is:draft";
const U = "is:unread NOT is:sent NOT is:draft";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["Important", "Important", ["All Mail"]],
  ["All Mail", "Personal", ["Personal"]],
  ["Personal", "All Mail", ["All Mail"]],
  [" Important , ,Unread", "Personal", ["Important", "Unread", "Personal"]],
])("toggling in %j the category %s", (selected, id, result) => {
  expect(toggleCategory(parseCategoryParam(selected), id)).toEqual(result);
});

test.each([
  [["Important"], I],
  [["Unread"], U],
  [["Personal", "Important"], `(${I}) OR (${P})`],
  [["Unread", "Important"], `(${I}) (${U})`],
  [["Important", "Personal", "Unread"], `((${I}) OR (${P})) (${U})`],
  [["Unknown"], ""],
])("the search of the categories %j", (ids, text) => {
  expect(searchOf(...ids)).toBe(text);
});

test.each([
  [`${U} invoice`, "invoice"],
  [`${searchOf("Important", "Personal", "Unread")} from:bob`, "from:bob"],
  [`${searchOf("All Mail")} AND from:bob`, "from:bob"],
  [`a OR (${I}) OR b`, "a OR b"],
  [`(a OR ${I}) b`, "(a) b"],
  [`${I}s`, `${I}s`],
  ['subject:"call() OR"', 'subject:"call() OR"'],
])("without its categories, %j is %j", (text, rest) => {
  expect(stripCategorySearches(text)).toBe(rest);
});

test("a category takes the place of the last one, in front of the rest", () => {
  expect(withCategorySearch(I, "")).toBe(`${I} `);
  expect(withCategorySearch(P, withCategorySearch(I, "from:bob"))).toBe(`${P} AND from:bob`);
});

test.each([
  ["from:finance is:unread", "finance"],
  ['subject:"meeting notes"', "meeting"],
  ["subject：订单", "订单"],
  ["project update about budget", "budget"],
  ["about budget from anna", "anna"],
  ["March 2024 报销", "报销"],
  ["Emails From Accounts", ""],
  ["", ""],
])("%j marks %j", (text, word) => {
  expect(highlightKeyword(text)).toBe(word);
});

test("ten recent searches are kept, each once, and what is damaged counts as nothing", () => {
  setPageUser("7");
  const stored = new Map([
    ["mail-recent-searches:7", "{oops"],
    ["mail-active-filters:7", '[null, {"id": 1}]'],
  ]);
  const storage = { getItem: stored.get.bind(stored), setItem: stored.set.bind(stored) };
  vi.stubGlobal("localStorage", storage);
  vi.stubGlobal("sessionStorage", storage);
  for (const text of "abcdefghijkc") addRecentSearch(text);
  expect(loadRecentSearches().join("")).toBe("ckjihgfedb");
  expect(loadActiveFilters()).toEqual([]);
});
