/*
 * Checks which pairs of paths are refused and which may stand together, then lists the real
 * project once.
 */
import { expect, test } from "vitest";
import { findConfusablePaths, listFiles } from "./confusable-paths.mjs";

// An index file also goes by its folder's name: `tasks/board/index.ts` can be imported as
// `tasks/board`, which is `tasks/Board` in lower case.
test.each([
  ["shell/SidebarModules.tsx", "shell/sidebarModules.ts"],
  ["shell/page.ts", "shell/page.tsx"],
  ["shell/Page.tsx", "shell/page.tsx"],
  ["public/Icon.svg", "public/icon.svg"],
  ["tasks/Board.tsx", "tasks/board/index.ts"],
])("%s is refused beside %s", (one, other) => {
  expect(findConfusablePaths([one, other])).toEqual([`${one} and ${other}`]);
});

test("folders that differ in case alone are refused, whatever they hold", () => {
  expect(findConfusablePaths(["src/List/a.ts", "src/list/b.ts"])).toEqual(["src/List and src/list"]);
});

// Only the last ending is dropped, so `menu.test.ts` gives `menu.test` and `find.d.mts` gives
// `find.d`, neither of which meets its neighbour.
test.each([
  ["ui/Menu.tsx", "ui/Menu.css"],
  ["ui/Menu.tsx", "ui/menu.test.ts"],
  ["ui/Menu.tsx", "ui/menu/items.ts"],
  ["ui/Menu.tsx", "tasks/menu.ts"],
  ["scripts/find.mjs", "scripts/find.d.mts"],
])("%s may stand beside %s", (one, other) => {
  expect(findConfusablePaths([one, other])).toEqual([]);
});

test("the project's files are listed without what is installed", () => {
  const files = listFiles(".");
  expect(files).toContain("src/core/ui/index.ts");
  expect(files.filter((file) => file.startsWith("node_modules"))).toEqual([]);
});
