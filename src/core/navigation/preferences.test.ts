import { expect, test } from "vitest";
import { DESKTOP_NAV_MODULES, moduleAtPath } from "./modules";
import { migrateLegacyNavigationPrefs, readMobileNavState } from "./preferences";

const REGISTRY =
  "agent todos matrix calendar anniversaries habits notes cloud-notes mail reading knowledge-bases knowledge passwords".split(
    " ",
  );
const without = (keys: string[]) => REGISTRY.filter((key) => !keys.includes(key));
const DEFAULT = ["agent", "todos", "notes", "calendar"];

test.each([
  {
    why: "nothing readable is stored",
    bottom: "{",
    all: "nonsense",
    expected: DEFAULT,
    rest: without(DEFAULT),
  },
  { why: "the user emptied the bar", bottom: "[]", all: "[]", expected: [], rest: REGISTRY },
  {
    why: "old and double keys",
    bottom: '["ai","weread","ai",7,"toString"]',
    all: "[]",
    expected: ["agent", "reading"],
    rest: without(["agent", "reading"]),
  },
  { why: "no key is a module", bottom: '["gone"]', all: "[]", expected: DEFAULT, rest: without(DEFAULT) },
  {
    why: "more keys than places; a key of the bar also stands in the other list",
    bottom: '["mail","habits","notes","todos","matrix","agent","reading","calendar"]',
    all: '["knowledge","mail","calendar"]',
    expected: ["mail", "habits", "notes", "todos", "matrix", "agent"],
    rest: [
      "knowledge",
      "calendar",
      "anniversaries",
      "cloud-notes",
      "reading",
      "knowledge-bases",
      "passwords",
    ],
  },
])("phone navigation when $why", ({ bottom, all, expected, rest }) => {
  expect(readMobileNavState(bottom, all)).toEqual({ bottom: expected, all: rest });
});

test.each([
  {
    hidden: '["weread","habits"]',
    order: '["workbench","todos","todos"]',
    now: ["habits"],
    keys: ["agent", "todos"],
  },
  { hidden: '["reading","weread"]', order: "[]", now: ["reading"], keys: [] },
  { hidden: '["reading","old-page","weread"]', order: "?", now: ["old-page", "reading"], keys: [] },
  { hidden: "?", order: '["gone","ai"]', now: [], keys: ["agent"] },
])("hidden $hidden and order $order are brought up to date", ({ hidden, order, now, keys }) => {
  expect(migrateLegacyNavigationPrefs(hidden, order)).toEqual({
    readingNavigationUnified: "true",
    sidebarHiddenModules: JSON.stringify(now),
    sidebarModuleOrder: JSON.stringify(keys),
  });
});

test.each([
  ["/reading/books/7", "reading"],
  ["/knowledge-bases", "knowledge-bases"],
  ["/knowledge", "knowledge"],
  ["/mail/inbox", "mail"],
  ["/mail/assistant", undefined],
  ["/todosomething", undefined],
])("%s belongs to %s", (path, key) => {
  expect(moduleAtPath(DESKTOP_NAV_MODULES, path)?.key).toBe(key);
});
