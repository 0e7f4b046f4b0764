/*
 * Checks the rules behind the settings pages without rendering anything: navigation links, account
 * search, auto labels, prompt state and shortcut names. Most tests are tables, some with a first
 * column that only names the case. The auto label tests turn a stored list into an edit with
 * `editOf`, carry it over to a newer stored list with `moveOnto`, and read the outcome through
 * `isDirty` or `labelsToStore`.
 */
import { defaultAutoLabels, defaultMailCategories } from "common/webmail-settings";
import { expect, test } from "vitest";
import { searchAccounts } from "./accounts/searchAccounts";
import { editOf, isDirty, keepOwn, labelsToStore, moveOnto, newRow, takeTheirs } from "./ai/auto-label-rules";
import { promptState } from "./ai/promptState";
import { settingsNavigation } from "./navigation";
import { shortcutLabel } from "./shortcutLabel";

// A path within the site is kept and encoded into the links. An encoded double slash, a full
// address and null all lead back to "/mail", and then the links carry no `from`.
test.each([
  ["/mail/inbox", "/mail/inbox", "/settings/general?from=%2Fmail%2Finbox"],
  ["%2F%2Fevil.example", "/mail", "/settings/general"],
  ["https://evil.example", "/mail", "/settings/general"],
  [null, "/mail", "/settings/general"],
])("opened from %s, the way back is %s", (from, back, firstLink) => {
  const { items, backHref } = settingsNavigation("/settings/ai", from);
  expect([backHref, items[0]?.href]).toEqual([back, firstLink]);
});

// A page below "/settings/labels" keeps its item active, while "/settings/aim" must not light the
// item of "/settings/ai" just because the text begins alike.
test.each([
  ["/settings/labels", ["标签"]],
  ["/settings/labels/7", ["标签"]],
  ["/settings/aim", []],
  ["/settings/signatures", []],
])("at %s the active items are %j", (path, titles) => {
  const { items } = settingsNavigation(path, null);
  expect(items.filter(({ active }) => active).map(({ title }) => title)).toEqual(titles);
});

// The expected ids are written as one string and spread into characters, so "12" means accounts 1
// and 2 in that order. Outer blanks and letter case don't count, and the words of one search may
// be found in name and email separately. Account 2 has no name: searching for "undefined" must not
// find it.
test.each([
  ["", "12"],
  [" ANN@ ", "1"],
  ["工作 ann", "1"],
  ["undefined", ""],
])("searching the accounts for %j finds %j", (search, ids) => {
  const accounts = [
    { id: "1", name: "工作", email: "Ann@example.com" },
    { id: "2", email: "bob@example.com" },
  ];
  expect(searchAccounts(accounts, search).map(({ id }) => id)).toEqual([...ids]);
});

const named = (...names: string[]) => names.map((name) => ({ name, usecase: "" }));

// Dirty means that saving would change what is stored. Taking over the defaults as one's own list
// counts, though the labels look the same; going back to the built-in list (`source: "learned"`)
// does not when nothing was stored. A stored empty list differs from none at all, so giving it up
// is a change.
test.each([
  ["nothing stored, untouched", editOf(undefined), undefined, false],
  ["the defaults taken as one's own", editOf(defaultAutoLabels), undefined, true],
  [
    "rows changed, then back to the built-in list",
    { ...editOf(named("a")), source: "learned" },
    undefined,
    false,
  ],
  ["an empty list, untouched", editOf([]), [], false],
  ["an empty list given up", editOf(undefined), [], true],
  ["a blank typed after a name", editOf(named("a ")), named("a"), true],
] as const)("auto labels: %s", (_, edit, stored, dirty) => {
  expect(isDirty(edit, stored && [...stored])).toBe(dirty);
});

// Names are trimmed and a wholly blank row is dropped, but a row with a usecase and no name is a
// problem. "Billing" and "billing " count as the same name. For the built-in list there is neither
// a problem nor a list to store.
test.each([
  [named(" 账单 ", " "), { labels: named("账单") }],
  [named(" "), { problem: "Add at least one label" }],
  [[...named("账单"), { name: " ", usecase: "来信" }], { problem: "Add a name, or remove this label." }],
  [named("Billing", "billing "), { problem: "Label names must be unique" }],
  [undefined, {}],
])("the auto labels %j are stored as %j", (rules, result) => {
  expect(labelsToStore(editOf(rules))).toEqual(result);
});

// After the case name come the list both sides started from, the one edited here, the one stored
// elsewhere and the outcome. In each word the first two characters are the name and the rest is
// the usecase. In "a rule changed on both sides", 客户 was changed on both and keeps "!" from here,
// while 账单 was changed only there and takes its "?".
test.each([
  ["lists of their own on both sides", undefined, "客户! 新", "客户 发票", "客户! 新 客户 发票"],
  ["a rule added there", "客户 账单", "客户! 账单 新", "客户 账单 发票", "客户! 账单 新 发票"],
  ["a rule removed there", "客户 账单", "客户! 账单", "客户", "客户!"],
  ["a rule removed here", "客户 账单", "账单!", "客户 账单 发票", "账单! 发票"],
  ["a rule changed on both sides", "客户 账单", "客户! 账单", "客户? 账单?", "客户! 账单?"],
  ["the built-in list chosen there", "客户 账单", "客户! 账单", undefined, "客户! 账单"],
])("labels edited here and stored elsewhere: %s", (_, base, mine, theirs, result) => {
  const rules = (text: string) =>
    text.split(" ").map((name) => ({ name: name.slice(0, 2), usecase: name.slice(2) }));
  const stored = (text: string | undefined) => (text === undefined ? undefined : rules(text));
  // A label that was in the base keeps its id, which is its name here, and others get a fresh one.
  // That is how `moveOnto` can tell an edited label from one added here.
  const ids = editOf(stored(base)).rows.map(({ id }) => id);
  const rows = rules(mine).map((rule) => ({
    ...rule,
    id: ids.includes(rule.name) ? rule.name : newRow().id,
  }));
  const moved = moveOnto({ source: "custom", rows, base: stored(base) }, stored(theirs));
  expect(moved.rows.map(({ name, usecase }) => name + usecase).join(" ")).toBe(result);
});

const ADDED = { name: "发票", usecase: "" };

// Name and usecase are merged separately, so a rename on one side and a new usecase on the other
// end up in one label. In the last case the store already holds both edits, and nothing may be
// doubled. ADDED was added on both sides in each case and must also come out once.
test.each([
  ["renamed here and described there", { name: "顾客" }, { usecase: "要答复" }],
  ["described here and renamed there", { usecase: "要答复" }, { name: "顾客" }],
  [
    "stored by a save whose answer was lost",
    { name: "顾客", usecase: "要答复" },
    { name: "顾客", usecase: "要答复" },
  ],
])("a label %s has both changes once", (_, mine, theirs) => {
  const before = { name: "客户", usecase: "来信" };
  const { rows, ...edit } = editOf([before]);
  const edited = { ...edit, rows: [...rows.map((row) => ({ ...row, ...mine })), { ...newRow(), ...ADDED }] };
  const moved = moveOnto(edited, [{ ...before, ...theirs }, ADDED]);
  expect(labelsToStore(moved)).toEqual({ labels: [{ name: "顾客", usecase: "要答复" }, ADDED] });
});

// Both sides changed the same usecase, 来信, to different texts. `labelsToStore` reports a problem
// until `keepOwn` or `takeTheirs` has settled which text stays.
test("a description that was written here and there waits for a choice", () => {
  const before = { name: "客户", usecase: "来信" };
  const { rows, ...edit } = editOf([before]);
  const mine = { ...edit, rows: rows.map((row) => ({ ...row, usecase: "要答复" })) };
  const moved = moveOnto(mine, [{ ...before, usecase: "三天内答复" }]);
  expect(labelsToStore(moved).problem).toContain("Choose");
  expect([keepOwn(moved), takeTheirs(moved)].map((chosen) => labelsToStore(chosen).labels)).toEqual([
    [{ name: "客户", usecase: "要答复" }],
    [{ name: "客户", usecase: "三天内答复" }],
  ]);
});

// The rows equal their base again, so nothing here holds on to them: when the stored list is gone,
// the edit goes over to the built-in one. An edited label would stay, as in the table above.
test("a label that was typed into and put back follows another device", () => {
  const typedBack = {
    ...editOf(named("客户")),
    rows: named("客户").map((rule) => ({ ...rule, id: rule.name })),
  };
  expect(moveOnto(typedBack, undefined).source).toBe("learned");
});

// `toMatchObject` checks only the keys listed, so `marker: undefined` demands that there is no
// marker. An edit of undefined means untouched, and null means going back to the built-in text.
// Typing that built-in text by hand gives the same `toStore` as null does.
test.each([
  [" Undefined ", undefined, { text: "built in", marker: undefined }],
  ["built in", undefined, { isBuiltIn: true, marker: undefined }],
  ["mine", "mine", { isEdited: false, marker: "Customized" }],
  ["mine", "", { text: "", marker: "Unsaved" }],
  ["mine", "built in", { marker: "Unsaved", toStore: "" }],
  ["mine", null, { text: "built in", marker: "Unsaved", toStore: "" }],
  [undefined, "new", { marker: "Unsaved", toStore: "new" }],
])("a prompt stored as %j and edited to %j", (stored, edited, state) => {
  expect(promptState("built in", stored, edited)).toMatchObject(state);
});

// A category key takes its label from the category at the same position, so `showUpdates` can read
// "Show Promotions". Where no category is found the translated action name is used, and an unknown
// action shows its own name.
test.each([
  ["showUpdates", 6, "Show Promotions"],
  ["showUnread", 5, "显示未读邮件"],
  ["somethingNew", 6, "somethingNew"],
])("the shortcut %s, with %i categories, is called %s", (action, count, label) => {
  expect(shortcutLabel(action, defaultMailCategories.slice(0, count))).toBe(label);
});
