/*
 * Drives the preparation store from outside, against a test window that answers as the server, and
 * checks what reaches the state, the address and the toasts. Before each test two sources are
 * collected, the store is started and its first load settles. Many of the tests steer timing: an
 * answer is held back or a request is cut, so that a late or failed one meets a state that has
 * moved on.
 */
import type { KnowledgeSource } from "common/knowledge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { knowledgePreparationApi } from "@/core/api";
import { createTestWindow } from "@/core/testing-window";
import { uploadEach } from "../source/uploadEach";
import { createPreparationStore, type PreparationStore } from "./store";

const API = "/knowledge-preparation";
let world: ReturnType<typeof createTestWindow>;
let page: PreparationStore;
let stop: () => void;
/**
 * Queries in the order the store wrote them; one that took the place of the last entry carries the
 * prefix "replace ".
 */
let history: string[];
let first: KnowledgeSource;
let second: KnowledgeSource;

const collect = async (title: string): Promise<KnowledgeSource> =>
  (await world.me(`POST ${API}/sources`, { title, content: `${title}的正文。` })).body.source;
const titles = (list: "inbox" | "trash") => page.getState().lists[list].map(({ title }) => title);
const open = (source: KnowledgeSource) => page.navigate({ stage: "inbox", sourceId: source.id });

function tickAll() {
  page.toggleManaging();
  page.tick(page.getState().lists[page.getState().stage], true);
}

beforeEach(async () => {
  world = createTestWindow();
  // Only these four timers are faked, so the polling interval moves when a test lets time pass,
  // while `Date` stays real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  vi.stubGlobal("navigator", { onLine: true });
  // Collected one after the other, so 手册 is the newer one and stands first in the lists.
  [first, second] = [await collect("周报"), await collect("手册")];
  history = [];
  // All three kinds of toast go into one list, so an empty list means that neither a success nor
  // an error was told.
  const say = (text: string) => void world.messages.push(text);
  page = createPreparationStore({
    toast: { success: say, error: say, info: say },
    writeQuery: (query, replace) => void history.push(replace ? `replace ${query}` : query),
  });
  stop = page.start();
  await world.pass();
});
afterEach(async () => {
  stop();
  await world.close();
});

test("a load with nothing new keeps every object, and polling ends with the last open job", async () => {
  await world.me(`POST ${API}/sources/${first.id}/extract`, {});
  const candidatesNow = () => page.loadWorkspace().then(() => page.getState().workspace.candidates);
  await expect.poll(candidatesNow).toHaveLength(1);
  const { workspace } = page.getState();
  await page.loadWorkspace();
  // Identity, not equality: a fresh but equal workspace would make every subscriber draw again.
  expect(page.getState().workspace).toBe(workspace);

  // The page believes the job to be running; the server knows better.
  world.cut(/workspace/);
  // This starts the polling and also a load of its own. The cut makes that load fail, otherwise it
  // would correct the job before the first poll.
  page.takeChanges({ jobs: workspace.jobs.map((job) => ({ ...job, status: "running" })) });
  await world.pass(2999);
  expect(page.getState().lists.organizing).toHaveLength(1);
  // The poll falls due at exactly 3000 ms. Its answer is merged into what the server last told,
  // not into what is shown, so the made-up "running" disappears.
  await world.pass(1);
  expect(page.getState().lists.organizing).toHaveLength(0);
  // Collected behind the page's back. Ten seconds would hold three more polls, so its absence from
  // the inbox shows that polling has stopped.
  await collect("无人问起");
  await world.pass(10_000);
  expect(titles("inbox")).toEqual(["手册", "周报"]);
  expect(world.messages).toEqual([]);
});

test("only a visible load tells of a failure", async () => {
  world.cut(/workspace/);
  await page.loadWorkspace({ visible: true });
  // This silent load succeeds, yet the error stays, since only the start of a visible load clears
  // it.
  await page.loadWorkspace();
  expect(page.getState()).toMatchObject({ isLoading: false, loadError: expect.stringMatching(/./) });
  await page.loadWorkspace({ visible: true });
  expect(page.getState().loadError).toBe("");

  // Unless it took the place of a visible one, whose answer then comes to nothing.
  const visible = world.hold(/workspace/);
  void page.loadWorkspace({ visible: true });
  // Lets the visible request go out and be held first, so that the cut falls on the silent load
  // after it.
  await world.pass();
  world.cut(/workspace/);
  await page.loadWorkspace();
  // The held answer is no longer the latest and is dropped, so it can neither fill the workspace
  // nor clear the error.
  await visible();
  expect(page.getState()).toMatchObject({ isLoading: false, loadError: expect.stringMatching(/./) });
});

test("the open source follows the server, but not a late answer and not while it is being corrected", async () => {
  const late = world.hold(new RegExp(`sources/${first.id}`));
  open(first);
  open(second);
  await late();
  expect(page.getState().fullSource?.content).toBe("手册的正文。");

  // While this is set no version of the source counts as wanted: the load may bring a newer row,
  // but the text under correction is not fetched again.
  page.setState({ isDetailUnsaved: true });
  await world.me(`PUT ${API}/sources/${second.id}`, { content: "别处改过", expected_revision: 1 });
  await page.loadWorkspace();
  await world.pass();
  expect(page.getState().fullSource?.content).toBe("手册的正文。");
  // Clearing the flag is itself a state change, which makes the newer revision wanted and fetches
  // it without another load.
  page.setState({ isDetailUnsaved: false });
  await world.pass();
  expect(page.getState().fullSource?.content).toBe("别处改过");
});

test("leaving something unsaved asks once, and a no changes nothing", () => {
  open(first);
  page.setState({ isDetailUnsaved: true });
  const before = page.getState();
  vi.mocked(window.confirm).mockReturnValueOnce(false);
  page.navigate({ stage: "history" });
  // The very same state object, so a refusal does not even write equal values.
  expect(page.getState()).toBe(before);

  page.navigate({ stage: "history" });
  expect(page.mayLeave()).toBe(true);
  // One question for the no and one for the yes. The yes cleared the unsaved flags, so
  // `mayLeave()` had nothing left to ask.
  expect(window.confirm).toHaveBeenCalledTimes(2);
  expect(history).toEqual([`view=inbox&source=${first.id}`, "view=history"]);
});

test("what ends after the user has gone elsewhere does not bring them back", async () => {
  open(second);
  // The extraction belongs to the first source while the second is open, so it must not write an
  // address.
  page.showExtraction(first.id, 1);
  page.openCapture();
  stop();
  // After `stop()` the page counts as closed, and a capture that finishes now leaves the address
  // alone.
  await page.showCaptured(first);
  expect(history).toEqual([`view=inbox&source=${second.id}`]);
});

test("an extraction leads on to its cards, unless the user has gone elsewhere before they are there", async () => {
  async function extract({ id }: KnowledgeSource) {
    const job = (await world.me(`POST ${API}/sources/${id}/extract`)).body.id;
    // Handed back uncalled, so that a test can choose whether the page hears of the job before or
    // after its cards exist.
    return () => page.showExtraction(id, job, "报告");
  }
  const cardsNow = () => page.loadWorkspace().then(() => page.getState().workspace.candidates);

  open(first);
  page.setSearch("报告");
  (await extract(first))();
  expect(history.at(-1)).toBe("view=organizing");
  expect(page.getState().search).toBe("");
  await expect.poll(cardsNow).toHaveLength(1);
  const [card] = await cardsNow();
  // The waiting view is replaced, not followed, so going back does not end in a list the job has
  // already left.
  expect(history.at(-1)).toBe(`replace view=pending&candidate=${card?.id}`);
  expect(page.getState().outcome).toMatch(/^已生成 1 张卡片/);

  open(first);
  expect(page.getState().outcome).toBe("");
  // The same text a second time yields no new card, so the page leads to the one that is already
  // there.
  (await extract(first))();
  await expect.poll(() => cardsNow().then(() => page.getState().outcome)).toMatch(/没有新的内容/);
  expect(history.at(-1)).toBe(`replace view=pending&candidate=${card?.id}`);

  open(second);
  const show = await extract(second);
  show();
  page.navigate({ stage: "history" });
  await expect.poll(cardsNow).toHaveLength(2);
  expect(history.at(-1)).toBe("view=history");

  open(second);
  // Now the cards are already loaded, so the page goes straight to them, as a new entry and
  // without the waiting view.
  show();
  expect(history.at(-1)).toMatch(/^view=pending&candidate=/);
});

test("a bulk trash holds the address still, closes the open source and outlasts an older load", async () => {
  open(first);
  tickAll();
  const olderLoad = world.hold(/workspace/);
  void page.loadWorkspace();
  await world.pass();
  const answer = world.hold(/sources\/trash/);
  void page.trashSelectedEntries();
  // The first call has set the running action before it returns, so this one stops at once and a
  // single write goes out.
  void page.trashSelectedEntries();
  expect(page.mayLeave()).toBe(false);
  // Fails the load that follows the trash answer. The lists checked below can thus come only from
  // that answer itself.
  world.cut(/workspace/);
  await answer();
  // The older load still knows both sources as live. It is dropped because a newer load has begun
  // since.
  await olderLoad();

  expect(world.writes).toHaveLength(1);
  expect([titles("inbox"), titles("trash")]).toEqual([[], ["手册", "周报"]]);
  expect(page.getState()).toMatchObject({ sourceId: undefined, isManaging: false });
  expect(history.at(-1)).toBe("replace view=inbox");
  expect(world.messages).toEqual(["已将 2 份资料移入回收站"]);
});

test("a failed bulk trash keeps its dialog and ticks; what a reload took away is not sent again", async () => {
  tickAll();
  page.openBulkDialog();
  world.cut(/sources\/trash/);
  await page.trashSelectedEntries();
  expect(page.getState()).toMatchObject({ isBulkDialogOpen: true, action: undefined });
  expect(titles("trash")).toEqual([]);

  // Moved to the trash elsewhere. Its key stays among the ticks, but the reloaded inbox no longer
  // shows it, so only the first source is sent.
  await world.me(`POST ${API}/sources/${second.id}/trash`, {});
  await page.loadWorkspace();
  await page.trashSelectedEntries();
  expect(world.writes.at(-1)).toBe(`POST ${API}/sources/trash {"source_ids":[${first.id}]}`);
});

test.each([
  [500, 1],
  [501, 0],
])("%i ticked sources make %i requests", async (count, requests) => {
  // Two sources exist already, so counting from 2 adds 498 for a total of 500, and 499 for 501.
  for (let number = 2; number < count; number++) await collect(`资料${number}`);
  await page.loadWorkspace();
  tickAll();
  await page.trashSelectedEntries();
  expect(world.writes).toHaveLength(requests);
  // With 500 this expects 500 × 1 in the trash; with 501 it expects 501 × 0, as nothing is sent at
  // all rather than a first part.
  expect(titles("trash")).toHaveLength(count * requests);
});

test("a file that fails holds up none of the others, and one without a text is not called ready", async () => {
  const scan: KnowledgeSource = { ...second, parse_status: "failed" };
  const upload = vi.spyOn(knowledgePreparationApi, "upload");
  upload.mockResolvedValueOnce({ source: first }).mockRejectedValueOnce(new Error("文件太大"));
  // The last rejection has no message, which is why 丁.csv is listed with the general wording.
  upload.mockResolvedValueOnce({ source: scan }).mockRejectedValueOnce(new Error());
  const files = ["甲.md", "乙.pdf", "丙.png", "丁.csv"].map((name) => new File([], name));
  const { last, textless, failures } = await uploadEach(files);
  // `last` is the last upload that succeeded, not the last file.
  expect([last, failures]).toEqual([scan, "乙.pdf：文件太大；丁.csv：上传失败"]);
  await page.showCaptured(scan, textless);
  expect(world.messages).toEqual([expect.stringMatching(/没有读出文字.*：丙\.png$/)]);
  await uploadEach(files);
  // The same file again has the same key, since the first may have arrived all the same.
  expect(upload.mock.calls.slice(4)).toEqual(upload.mock.calls.slice(0, 4));
  // Eight calls but four keys, one for each file. The files are all empty, so their content alone
  // cannot tell them apart.
  expect(new Set(upload.mock.calls.map(([, key]) => key)).size).toBe(4);
  upload.mockRestore();
});
