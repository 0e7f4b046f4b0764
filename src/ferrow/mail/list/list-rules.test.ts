import type { ListedMessage, ThreadListItem, ThreadSummary } from "common/webmail";
import { defaultMailCategories } from "common/webmail-settings";
import { expect, test } from "vitest";
import { optimisticStateOf } from "../../core/actions/optimistic-state";
import { mergeCategories } from "../categories/mergeCategories";
import { marksOf, recipientsText, selectionAfterClick } from "./row-rules";
import { wakeTimeOf } from "./wake-time";
import { indexAfterStep, placeInList } from "./walking";

const listOf = (ids: string) => [...ids].map((id) => ({ id }) as ThreadListItem);
const NO_KEYS = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };

test.each([
  [{}, "c", undefined],
  [{ altKey: true }, "c", undefined],
  [{ ctrlKey: true }, "c", "ac"],
  [{ metaKey: true }, "a", ""],
  [{ ctrlKey: true, shiftKey: true }, "c", "ac"],
  [{ shiftKey: true }, "c", "c"],
  [{ altKey: true, shiftKey: true }, "c", "cd"],
])("with a selected, a click with %j on %s selects %j", (keys, id, selected) =>
  expect(selectionAfterClick(["a"], id, listOf("abcd"), { ...NO_KEYS, ...keys })?.join("")).toBe(selected),
);

test.each([
  ["down into the list", -1, -1, 1, 0],
  ["up into the list", -1, -1, -1, 4],
  ["back to the thread that was open", -1, 3, 1, 3],
  ["on from the mark", 1, 3, 1, 2],
  ["not above the first", 0, -1, -1, 0],
  ["not below the last", 4, -1, 1, 4],
])("an arrow leads %s", (_, marked, anchor, step, index) =>
  expect(indexAfterStep(5, marked, anchor, step)).toBe(index),
);

test("a thread that left the list keeps its neighbours, and a stranger has none", () => {
  const place = placeInList(listOf("abc"), "b");
  expect(place).toMatchObject({ before: { id: "a" }, after: { id: "c" } });
  expect(placeInList(listOf("ac"), "b", place)).toBe(place);
  expect(placeInList(listOf("ac"), null, place)).toBe(place);
  expect(placeInList(listOf("ac"), "x", place)).toBeUndefined();
});

test("a row shows what waits to be sent over what the server says", () => {
  const summary = { hasUnread: true, labels: [{ id: "STARRED" }, { id: "IMPORTANT" }, { id: "7" }] };
  const marks = (pending?: Parameters<typeof optimisticStateOf>[0]) =>
    marksOf(summary as ThreadSummary, optimisticStateOf(pending));
  const threadIds = ["a"];
  expect(marks()).toMatchObject({ isUnread: true, isStarred: true, isImportant: true });
  expect(
    marks([
      { threadIds, type: "READ", read: true },
      { threadIds, type: "STAR", starred: false },
      { threadIds, type: "LABEL", labelIds: ["7"], add: false },
      { threadIds, type: "LABEL", labelIds: ["8"], add: true },
    ]),
  ).toEqual({
    isUnread: false,
    isStarred: false,
    isImportant: true,
    labelIds: ["STARRED", "IMPORTANT", "8"],
  });
});

test.each([
  ["me", ["ann", "bob"], "ann, bob"],
  ["ann", ["me"], "ann"],
  ["me", ["ME"], "me"],
])("the sent mail whose last letter is from %s to %j names %j", (from, to, people) => {
  const latest = { sender: { email: from }, to: to.map((email) => ({ email })) } as ListedMessage;
  expect(recipientsText(latest, "me")).toBe(people);
});

test.each([
  ["2025-03-01", "10:30", undefined],
  ["", "", undefined],
  ["", "10:31", new Date(2025, 2, 1, 10, 31)],
  ["2025-03-02", "", new Date(2025, 2, 2, 10, 30)],
])("at 10:30:20, snoozing until %j %j", (date, time, wakeAt) =>
  expect(wakeTimeOf(date, time, new Date(2025, 2, 1, 10, 30, 20))).toEqual(wakeAt),
);

test("a stored category changes only the fields that it has", () => {
  const merged = mergeCategories(defaultMailCategories, [{ id: "Important", order: 9 }]);
  expect(merged.at(-1)).toEqual({ ...defaultMailCategories[0], order: 9 });
});
