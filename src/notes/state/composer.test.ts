/*
 * Runs the composer against a simulated server and checks that each thought ends up as exactly one
 * note, whatever happens to the requests. Opening a page again stands for a reload or a second
 * tab, so what carries over between pages is what the draft storage and the outbox hold. The tests
 * hold, fail, stall or lose the answers to POST requests and then compare the server's contents,
 * newest first, with the draft and the list on the page.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import { createWindow } from "./testing";

let net: ReturnType<typeof createWindow>;
let page: Awaited<ReturnType<typeof net.openPage>>;
beforeEach(async () => {
  net = createWindow();
  page = await net.openPage();
});
afterEach(() => net.close());

const shown = () => page.getState().notes.map(({ content }) => content);

it("records thoughts as fast as they are typed, each once and in their order", async () => {
  const answer = net.hold(/^POST/);
  page.changeDraft("第一个 ");
  page.createNote();
  page.changeDraft("第二个");
  // The first recording still waits for its answer, so this call only adds to the waiting parcels;
  // the loop already running sends them one after the other.
  page.createNote();
  page.changeDraft("第三");
  await answer();
  expect(await net.contents()).toEqual(["第二个", "第一个"]);
  expect(shown()).toEqual(["第二个", "第一个"]);
  expect(page.getState()).toMatchObject({ draft: "第三", saving: false, stats: { total: 2 } });
});

it("gives texts back that could not be recorded, before what was typed since, and they stay notes of their own", async () => {
  const fail = net.hold(/^POST/, true);
  for (const text of ["第一个\n", "第二个"]) {
    page.changeDraft(text);
    page.createNote();
  }
  page.changeDraft("第三个");
  await fail();
  // The three line breaks after the first text are the one typed with it plus the two that join
  // parts.
  expect(page.getState()).toMatchObject({ draft: "第一个\n\n\n第二个\n\n第三个", saving: false });
  page = await net.openPage();
  // Words added at the end change only the last part. The other two keep their texts and keys, so
  // one call records three notes.
  page.changeDraft(`${page.getState().draft}也写完了`);
  await page.createNote();
  expect(await net.contents()).toEqual(["第三个也写完了", "第二个", "第一个"]);
});

it("records once what a reload interrupted, or what is sent again after its answer got lost", async () => {
  net.hold(/^POST/);
  page.changeDraft("地铁上想到的");
  page.createNote();
  await net.pass();
  page = await net.openPage();
  expect(shown()).toEqual(["地铁上想到的"]);
  // The note reaches the server, but the page sees a failure and takes the text back. Its key is
  // stored with the draft, so sending it again after a reload makes no second note.
  net.loseAnswer(/^POST/);
  page.changeDraft("又一个");
  await page.createNote();
  page = await net.openPage();
  expect(page.getState().draft).toBe("又一个");
  await page.createNote();
  expect(await net.contents()).toEqual(["又一个", "地铁上想到的"]);
  expect(shown()).toEqual(["又一个", "地铁上想到的"]);
});

it("records a text once that is edited after its answer got lost, and another text beside it", async () => {
  const loseAnswer = async (text: string) => {
    net.loseAnswer(/^POST/);
    page.changeDraft(text);
    await page.createNote();
  };
  await loseAnswer("买牛奶");
  page = await net.openPage();
  await loseAnswer("买牛奶 #家");
  // Each edit leaves something of the returned text, so the key stays the same through all three
  // requests and the server ends with one note in its last wording.
  page.changeDraft(`要${page.getState().draft}`);
  await page.createNote();
  expect(await net.contents()).toEqual(["要买牛奶 #家"]);
  expect(page.getState()).toMatchObject({ notes: [{ tags: ["家"] }], stats: { total: 1 }, draft: "" });

  await loseAnswer("寄信");
  // Emptying the draft drops its parts and their keys. What is typed next gets a new key and
  // cannot replace the note that did arrive.
  page.changeDraft("");
  page.changeDraft("寄包裹");
  await page.createNote();
  expect(await net.contents()).toEqual(["寄包裹", "寄信", "要买牛奶 #家"]);
});

it("leaves in the outbox what a second tab still waits for", async () => {
  const second = await net.openPage();
  net.stall(/^POST/);
  second.changeDraft("另一个标签页的");
  second.createNote();
  page.changeDraft("这里的");
  // Removes only this page's own parcel from the shared outbox, so the page opened next still
  // finds the other tab's and sends it.
  await page.createNote();
  page = await net.openPage();
  expect(await net.contents()).toEqual(["另一个标签页的", "这里的"]);
});

it("does not write over a newer draft when a note fails after its page was left", async () => {
  const fail = net.hold(/^POST/, true);
  page.changeDraft("先记的");
  page.createNote();
  // A page that was left does not put failed texts back into the draft. The parcel stays in the
  // outbox, and the next page sends it.
  net.leavePage();
  page = await net.openPage();
  page.changeDraft("回来后写的");
  await fail();
  page = await net.openPage();
  expect([page.getState().draft, await net.contents()]).toEqual(["回来后写的", ["先记的"]]);
});

it("records when the browser's storage is full, and asks before a draft is left that it does not hold", async () => {
  // dispatchEvent returns false once a listener has cancelled the event, which is how a page asks
  // before unloading.
  const asks = () => !window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  localStorage.setItem = () => {
    throw new Error("QuotaExceededError");
  };
  page.changeDraft("还是要记下来");
  expect(asks()).toBe(true);
  await page.createNote();
  expect(asks()).toBe(false);
  expect(await net.contents()).toEqual(["还是要记下来"]);
});

it("records into the chosen tag and day", async () => {
  page.selectTagFilter("工作");
  for (const text of ["写方案 #工作/产品", "去车间 #工作室"]) {
    page.changeDraft(text);
    await page.createNote();
  }
  // "工作/产品" lies below the chosen tag, so nothing is added. "工作室" merely begins with the same
  // characters, so "#工作" is appended on a line of its own.
  expect(await net.contents()).toEqual(["去车间 #工作室\n#工作", "写方案 #工作/产品"]);
  page.showDay("2026-03-01");
  page.changeDraft("日记");
  await page.createNote();
  expect(page.getState().notes[0]).toMatchObject({ is_daily: true, daily_date: "2026-03-01" });
});
