/*
 * Drives the page's store against a simulated server, with requests held back or cut to force the
 * orderings that the stream's loading must survive. Each test gets its own window, writes notes
 * straight to the server, opens the page and then compares the store's state.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import { createWindow } from "./testing";

let net: ReturnType<typeof createWindow>;
beforeEach(() => {
  net = createWindow();
});
afterEach(() => net.close());

it("asks once for a typed search, and shows the answer to the last one", async () => {
  for (const text of ["猫", "狗", "猫和狗"]) await net.write(text);
  const page = await net.openPage();
  const shown = () => page.getState().notes.map(({ content }) => content);
  const answer = net.hold(/search/);
  page.searchNotes("猫");
  // Equals the stream's settle time; with less, the first search would never go out and nothing
  // would be superseded.
  await net.pass(180);
  page.searchNotes("狗");
  await net.pass(180);
  expect(shown()).toEqual(["猫和狗", "狗"]);
  // The late answer for "猫" would bring "猫和狗" and "猫"; a newer load has begun, so it is dropped.
  await answer();
  expect(shown()).toEqual(["猫和狗", "狗"]);
  page.selectTagFilter("宠物");
  expect(page.getState()).toMatchObject({ search: "", tagFilter: "宠物" });
});

it("keeps a note that was recorded while the stream was loading", async () => {
  await net.write("旧的");
  const page = await net.openPage();
  const answer = net.hold(/^GET .notes\?/);
  // Not awaited, since it cannot finish before the held answer is released.
  page.loadNotes();
  await net.pass();
  page.changeDraft("新的");
  await page.createNote();
  await answer();
  expect(page.getState().notes.map(({ content }) => content)).toEqual(["新的", "旧的"]);
});

it("goes on where the loaded notes end, and shows none twice", async () => {
  for (let number = 1; number <= 60; number++) await net.write(`第${number}条`);
  const page = await net.openPage();
  // Newer notes push the server's list down, so the next page overlaps the loaded one and repeats
  // must be dropped by id.
  await net.write("手机上写的");
  page.changeDraft("这里写的");
  await page.createNote();
  await page.loadMoreNotes();
  const { notes, hasMore } = page.getState();
  expect(new Set(notes.map(({ id }) => id)).size).toBe(notes.length);
  expect(notes.at(-1)?.content).toBe("第1条");
  expect(hasMore).toBe(false);
});

it("keeps what is on show when a load fails", async () => {
  await net.write("旧的");
  const page = await net.openPage();
  net.cut(/^GET .notes\?/);
  page.searchNotes("旧");
  await net.pass(180);
  expect(page.getState()).toMatchObject({
    notes: [{ content: "旧的" }],
    listError: "网络连接失败，请检查网络设置",
    listLoading: false,
  });
});
