/*
 * Exercises the assembled store through its operations, against a mocked mail API and a router
 * that answers late. Fake timers decide when the search pause and the reported address fall due,
 * and held calls let a test put answers in a chosen order. Each test opens a new store, which
 * reads accounts, rules and the first page, so the counts of `getEmails` calls include that
 * opening read.
 */
import type { EmailRow } from "common/mail";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall, memoryStorage } from "@/core/testing";
import { mailOf, ruleOf } from "../testing";
import { createMailStore } from "./store";

/**
 * `vi.mock` is moved above the imports, so the object its factory uses has to be hoisted too.
 */
const server = vi.hoisted(() => ({
  getAccounts: vi.fn(),
  getAggregateRules: vi.fn(),
  getEmails: vi.fn(),
  markRead: vi.fn(),
  toggleStar: vi.fn(),
  deleteEmail: vi.fn(),
  addAggregateRule: vi.fn(),
  deleteAggregateRule: vi.fn(),
  syncMail: vi.fn(),
  processAll: vi.fn(),
}));
vi.mock("@/core/api", () => ({ api: { mail: server }, fresh: (read: () => unknown) => read() }));

const toast = { success: vi.fn(), error: vi.fn(), info: vi.fn(), toast: vi.fn() };
/**
 * Advancing by 0 runs what is due now and lets settled promises continue, without ending a search
 * pause.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);
const range = (from: number, count: number) => Array.from({ length: count }, (_, index) => from + index);
const RULE = ruleOf(7, "sender", "LIN@example.com");

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  vi.stubGlobal("confirm", () => true);
  vi.stubGlobal("localStorage", memoryStorage());
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("document", new EventTarget());
  server.getAccounts.mockResolvedValue([{ id: 1, email: "me@example.com" }]);
  server.getAggregateRules.mockResolvedValue([RULE]);
  server.getEmails.mockResolvedValue([mailOf(1), mailOf(2), mailOf(3)]);
});
afterEach(() => vi.useRealTimers());

/** The page behind a router that, like the real one, reports an address a moment after it was written. */
async function open(query = "") {
  const visited: string[] = [];
  // The timer leaves a gap in which the store has written an address but not yet received it;
  // several tests act in that gap.
  const navigate = (to: string) => {
    const next = decodeURIComponent(to.split("?")[1] ?? "");
    visited.push(next);
    setTimeout(() => store.followAddress(new URLSearchParams(next)));
  };
  const store = createMailStore(
    { userId: 1, toast, navigate, isWide: () => true },
    new URLSearchParams(query),
  );
  const leave = store.start();
  await settled();
  return { store, visited, leave, ids: () => store.getState().mails.map(({ id }) => id) };
}

test("after quick switching the last view stands, and opening a mail loads no list", async () => {
  const { store, ids } = await open();
  const slow = createCall<EmailRow[]>();
  // The first answer goes to the unread list, the second to the starred one. The slow one comes
  // last and must be discarded.
  server.getEmails.mockReturnValueOnce(slow.promise).mockResolvedValueOnce([mailOf(9)]);
  store.selectView("unread");
  await settled();
  store.selectView("starred");
  store.openMail(9);
  await settled();
  slow.answer([mailOf(8)]);
  await settled();
  expect(ids()).toEqual([9]);
  expect(store.getState()).toMatchObject({ openId: 9, loading: null });
  // The opening list, the unread and the starred one; `openMail` adds none.
  expect(server.getEmails).toHaveBeenCalledTimes(3);
});

// The offset skips only mails that still belong to the view. Of 50 loaded unread mails, 5 have
// been read and left it, so the next page starts at 45; in "all" the flags change nothing and it
// starts at 50.
test.each([
  ["all", 5, 50],
  ["unread", 5, 45],
  ["unread", 50, 0],
  ["starred", 5, 45],
])("in view %s with %i mails read and unstarred, more is loaded from %i", async (view, changed, offset) => {
  server.getEmails.mockResolvedValueOnce(range(1, 50).map((id) => mailOf(id, { is_starred: 1 })));
  const { store, ids } = await open(`view=${view}`);
  store.flagMails(range(1, changed), { is_read: 1, is_starred: 0 });
  server.getEmails.mockResolvedValueOnce([mailOf(50), mailOf(51)]);
  await store.loadMore();
  expect(server.getEmails).toHaveBeenLastCalledWith(expect.objectContaining({ offset }));
  expect(ids()).toEqual(range(1, 51));
  expect(store.getState().hasMore).toBe(false);
});

test("the search waits for a pause, keeps what is typed on, and follows the history", async () => {
  const { store, visited } = await open();
  store.toggleSelectAll();
  store.typeSearch("周");
  // One millisecond short of the pause; the next key starts it anew, so "周" is never searched.
  await vi.advanceTimersByTimeAsync(249);
  store.typeSearch(" 周报");
  await vi.advanceTimersByTimeAsync(250);
  store.typeSearch(" 周报汇");
  // The address with "周报" arrives now, after more has been typed. It clears the selection but
  // leaves the text.
  await vi.advanceTimersByTimeAsync(1);
  expect(visited).toEqual(["search=周报"]);
  expect(store.getState()).toMatchObject({ typedSearch: " 周报汇", selection: new Set() });

  store.followAddress(new URLSearchParams("search=合同"));
  // Twice the pause: had the timer for "周报汇" survived, a fourth query would show below.
  await vi.advanceTimersByTimeAsync(500);
  expect(store.getState().typedSearch).toBe("合同");
  expect(server.getEmails.mock.calls.map(([query]) => query.search)).toEqual([undefined, "周报", "合同"]);
});

test("a mail that was read while its list was on the way is read in the list too", async () => {
  const list = createCall<EmailRow[]>();
  server.getEmails.mockReturnValueOnce(list.promise);
  const { store } = await open("email=1");
  // The list is still empty here, so the flag reaches mail 1 only by being applied again to the
  // answer.
  store.flagMails([1], { is_read: 1 });
  list.answer([mailOf(1), mailOf(2)]);
  await settled();
  expect(store.getState().mails.map(({ is_read }) => is_read)).toEqual([1, 0]);
});

test("a group counts the mail that has come by the time its list is read again", async () => {
  const { store } = await open();
  server.getAggregateRules.mockResolvedValue([{ ...RULE, mail_count: 24 }]);
  store.selectView("unread");
  await settled();
  expect(store.getState().rules).toMatchObject([{ mail_count: 24 }]);
});

test("a star shows at once, is sent once, and goes back when it is refused", async () => {
  const { store } = await open();
  const call = createCall();
  server.toggleStar.mockReturnValue(call.promise);
  store.toggleMailStar(mailOf(1));
  // The second click passes the row as now shown, yet is turned away because mail 1 is still in
  // `starringIds`.
  store.toggleMailStar(mailOf(1, { is_starred: 1 }));
  expect(store.getState().mails[0]?.is_starred).toBe(1);
  call.fail();
  await settled();
  expect(store.getState().mails[0]?.is_starred).toBe(0);
  expect(server.toggleStar.mock.calls).toEqual([[1, true]]);
  expect(toast.error).toHaveBeenCalledWith("offline");
});

test("among the unread, a mail that was read leaves only when the server has accepted it", async () => {
  const { store, ids } = await open("view=unread");
  server.markRead.mockRejectedValueOnce(new Error(""));
  await store.toggleMailRead(mailOf(1));
  await store.toggleMailRead(mailOf(2));
  expect(ids()).toEqual([1, 3]);
  expect(toast.error).toHaveBeenCalledWith("阅读状态更新失败");
});

test("a bulk action that fails in part keeps the selection and reloads after its last call", async () => {
  const { store } = await open();
  const slow = createCall();
  server.deleteEmail.mockRejectedValueOnce(new Error("")).mockReturnValueOnce(slow.promise);
  store.toggleSelectAll();
  const running = store.runBulkAction("delete");
  await settled();
  // One deletion has been refused and one is still open, so the list must not have been read again
  // yet.
  expect(server.getEmails).toHaveBeenCalledTimes(1);
  slow.answer({});
  await running;
  expect(server.getEmails).toHaveBeenCalledTimes(2);
  expect(store.getState().selection.size).toBe(3);
  expect(toast.error).toHaveBeenCalledWith("批量操作失败");
});

test.each([
  [false, ["view=starred"]],
  [true, []],
])("deleting the open mail closes the preview, unless the page was left (%s)", async (leaves, addresses) => {
  const { store, visited, leave } = await open("view=starred&email=2");
  store.toggleSelectAll();
  const running = store.runBulkAction("delete");
  // Leaving while the calls run makes `closePreview` write nothing, as navigation has stopped.
  if (leaves) leave();
  await running;
  expect(visited).toEqual(addresses);
});

test("a group is fetched again only after a failure, and its copies follow what is done", async () => {
  const { store } = await open();
  server.getEmails
    .mockRejectedValueOnce(new Error(""))
    .mockResolvedValueOnce([mailOf(1), mailOf(60), mailOf(61)]);
  // The first press fails and the second fetches; the other three send nothing. With the opening
  // list that makes 3 calls.
  for (let press = 0; press < 5; press += 1) await store.toggleAggregateGroup(RULE);
  expect(server.getEmails).toHaveBeenCalledTimes(3);
  // Mails 60 and 61 are in the group alone, so this shows that changes reach `groupMails`.
  await store.toggleMailStar(mailOf(60));
  store.forgetDeleted([61]);
  expect(store.getState().groupMails.get(RULE.id)).toEqual([mailOf(1), mailOf(60, { is_starred: 1 })]);
});

test("a sender is aggregated once, and deleting the shown rule leads to the overview", async () => {
  const { store, visited } = await open("view=aggregate&aggregate=7");
  // The rule holds this sender's address in another case, and still counts as the same sender.
  await store.aggregateSender(mailOf(1));
  expect(server.addAggregateRule).not.toHaveBeenCalled();
  expect(toast.info).toHaveBeenCalledWith("“LIN@example.com”已经聚合");
  await store.removeAggregateRule(RULE);
  await settled();
  expect(visited).toEqual(["view=aggregate"]);
  expect(store.getState()).toMatchObject({ rules: [], mails: [] });
  // The overview has no list of its own: the mails are emptied without a request.
  expect(server.getEmails).toHaveBeenCalledTimes(1);
});

test("a sync takes the chosen account, and nothing is organised meanwhile", async () => {
  const { store } = await open("account=1");
  // `syncMailboxes` takes the lock before its first await, so `processAllMail` already finds it
  // taken.
  await Promise.all([store.syncMailboxes(), store.processAllMail()]);
  expect(server.syncMail).toHaveBeenCalledWith(1);
  expect(server.processAll).not.toHaveBeenCalled();
  expect(toast.success.mock.calls).toEqual([["me@example.com 同步完成"]]);
});
