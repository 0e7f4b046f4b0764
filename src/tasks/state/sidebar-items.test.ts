/*
 * Runs list and tag actions of the sidebar on a page opened over a test network, and checks the
 * state they leave. The network is made anew for each test and closed after it. Data is created
 * through `net.me` before `openPage`, so the page finds it on opening. The last test needs no page
 * and gives plain objects to `readSidebarItemOrder`.
 */
import type { TodoList } from "common/tasks";
import { afterEach, beforeEach, expect, it } from "vitest";
import { listsIn, readSidebarItemOrder } from "./sidebar-order";
import { createNetwork } from "./testing";

let net: ReturnType<typeof createNetwork>;
beforeEach(() => {
  net = createNetwork();
});
afterEach(() => net.close());

it("moves a list into a folder beside another one, and numbers both places anew", async () => {
  const folder = (await net.me("POST /todo-list-folders", { name: "工作" })).body;
  for (const name of ["甲", "乙"]) await net.me("POST /todo-lists", { name, folder_id: folder.id });
  for (const name of ["一", "二"]) await net.me("POST /todo-lists", { name });
  const page = await net.openPage();
  const list = (name: string) => page.getState().lists.find((each) => each.name === name) as TodoList;
  const names = (lists: TodoList[], folderId: number | null) =>
    listsIn(lists, folderId).map(({ name }) => name);

  // The folder now reads 甲, 一, 乙, and 二 is alone outside. The next move names no neighbour, so 甲
  // goes last, after 二.
  await page.moveListToFolder(list("一"), folder.id, { list: list("乙"), position: "before" });
  await page.moveListToFolder(list("甲"), null);
  // The page shows a move before the server has answered, so both sides are checked.
  for (const lists of [page.getState().lists, (await net.me("GET /todo-lists")).body]) {
    expect(names(lists, folder.id)).toEqual(["一", "乙"]);
    expect(names(lists, null)).toEqual(["二", "甲"]);
  }

  net.refuse(/PUT/, 500);
  expect(await page.moveListToFolder(list("甲"), folder.id)).toBe(false);
  // A failed move starts a reload without waiting for it.
  await net.quiet();
  expect(names(page.getState().lists, folder.id)).toEqual(["一", "乙"]);
});

it("opens a new list, so that the next tasks land in it", async () => {
  const page = await net.openPage();
  await page.createList({ name: "搬家", color: "#3b82f6", folder_id: null });
  const { lists, selectedListId } = page.getState();
  expect(lists.find(({ id }) => id === selectedListId)?.name).toBe("搬家");
});

it("keeps the selected and the folded tags through a renaming, and their text through a failed one", async () => {
  // 工作室 begins like 工作 but is not below it, so the renaming must leave it alone.
  for (const name of ["工作", "工作/周报", "工作室"]) await net.me("POST /todo-tags", { name });
  const page = await net.openPage();
  const tag = page.getState().todoTags?.find(({ name }) => name === "工作");
  if (!tag) throw new Error("no tag");
  page.selectTag("工作/周报");
  page.toggleTag("工作");
  page.toggleTag("工作室");
  await page.renameTagPath(tag, "项目");
  expect(page.getState().selectedTag).toBe("项目/周报");
  expect([...page.getState().collapsedTags]).toEqual(["项目", "工作室"]);
  expect(page.getState().todoTags?.map(({ name }) => name)).toContain("项目/周报");

  // The name is passed anew because `tag` still carries the old one, and the action works from the
  // name it is given.
  await page.renameTagPath({ ...tag, name: "项目" }, "工作室");
  expect(page.getState().tagRename).toEqual({ id: tag.id, name: "项目", value: "工作室" });
  // The selected 项目/周报 lies below the deleted tag, so the selection has to be cleared with it.
  await page.deleteTag({ ...tag, name: "项目" });
  expect(page.getState().selectedTag).toBe("");
  expect(page.messages.at(-1)).toBe("标签及子标签已删除");
});

// In the first row list:9 is unknown and the second list:3 a repeat, so both drop out; folder:8
// and list:2 were not named and follow at the end. The second row is no JSON and gives the default
// order. List 1 is in neither result.
it.each([
  ['["list:9","folder:7","list:3","list:3"]', ["folder:7", "list:3", "folder:8", "list:2"]],
  ["no list", ["folder:7", "folder:8", "list:2", "list:3"]],
])("reads the order %s as far as it still holds", (text, expected) => {
  const folders = [7, 8].map((id) => ({ id, name: "夹", sort_order: id }));
  // Given backwards, so that list:2 before list:3 in the second row cannot come from the input
  // order.
  const lists = [3, 2, 1].map((id) => ({
    id,
    name: id === 1 ? "收集箱" : "单",
    sort_order: id,
    folder_id: null,
  }));
  expect(readSidebarItemOrder(text, folders, lists as TodoList[])).toEqual(expected);
});
