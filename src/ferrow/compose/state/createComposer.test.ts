/*
 * Runs a whole composer against a faked server, browser storage and clock, and checks what is
 * saved, sent, kept and told to the user. A test opens a composer, acts as the user would and
 * moves the time on with `pass`, while `isDown`, `isSent`, `uploadMs` and `answerMs` steer the
 * faked fetch. `stored` shows the texts that the server holds, `kept` what lies in the browser,
 * and `saves` the save requests, failed ones included. This state is shared by the tests and set
 * anew before each.
 */
import { TRPCClientError } from "@trpc/client";
import type { DraftSaveRequest } from "common/webmail";
import { beforeEach, expect, test, vi } from "vitest";
import { memoryStorage } from "@/core/testing";
import type { ComposedEmail } from "../rules/outgoing";
import { type ComposerHost, type ComposerStart, createComposer } from "./createComposer";

/**
 * Vitest moves `vi.mock` above the imports, so the array its factory uses has to be hoisted too.
 */
const toasts = vi.hoisted(() => [] as string[]);
vi.mock("sonner", () => {
  const show = (message: string) => toasts.push(message);
  return { toast: Object.assign(show, { error: show, success: show }) };
});

const ADDRESSED = { to: ["ann@example.com"], subject: "周报" };

let drafts: Map<string, DraftSaveRequest>;
let saves: DraftSaveRequest[];
let isDown: boolean;
/** Whether another window has sent the mail. */
let isSent: boolean;
let uploadMs: number;
let answerMs: number;
let browser: ReturnType<typeof memoryStorage>;

function answer(procedure: string | undefined, input: DraftSaveRequest) {
  if (procedure === "drafts.delete") return drafts.delete(input.id ?? "");
  if (procedure === "ai.compose") return { newBody: "建议" };
  if (procedure === "ai.generateEmailSubject") return { subject: "AI 的标题" };
  // A save that names no draft, or one that is gone, gets a new id. The request has been counted
  // by then, so the first is `draft-1`.
  const id = input.id && drafts.has(input.id) ? input.id : `draft-${saves.length}`;
  // Fields that a save leaves out keep their former value, as with attachments that have not
  // changed.
  drafts.set(id, { ...drafts.get(id), ...input });
  return { id, isSent };
}

beforeEach(() => {
  // Setting the length empties the array in place, since the mocked toast holds on to this very
  // one.
  [drafts, saves, isDown, isSent, toasts.length] = [new Map(), [], false, false, 0];
  [uploadMs, answerMs] = [0, 100];
  browser = memoryStorage();
  vi.stubGlobal("localStorage", browser);
  vi.stubGlobal("navigator", {});
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.stubGlobal("fetch", async (address: string, { body }: { body: string }) => {
    if (address.includes("/uploads/")) {
      await new Promise((done) => setTimeout(done, uploadMs));
      return { ok: !isDown };
    }
    const input = JSON.parse(body).json;
    // Noted before the wait, so that requests which fail or are still open count as well.
    if (address.endsWith("drafts.create")) saves.push(input);
    await new Promise((done) => setTimeout(done, answerMs));
    // Looked at only after the wait, so a test can take the server down or bring it back while a
    // request is under way.
    if (isDown) throw new TypeError("Failed to fetch");
    const data = { json: answer(address.split("/").at(-1), input) };
    return { ok: true, headers: new Headers(), json: async () => ({ result: { data } }) };
  });
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => void vi.useRealTimers();
});

/**
 * The async form also lets promises settle between timers, which a save needs, as it goes through
 * several awaits.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
const stored = () => [...drafts.values()].map(({ message }) => message);
/** What a crash would leave for the next start. */
const kept = () => Object.values(browser.entries()).map((save) => JSON.parse(save));

/**
 * By default a mail has a recipient and a subject, so a text is all it lacks to be saved;
 * `open({})` gives one that lacks both.
 */
function open(start: ComposerStart = ADDRESSED, host: Partial<ComposerHost> = {}) {
  const sent: ComposedEmail[] = [];
  const onClose = vi.fn();
  const composer = createComposer(start, {
    place: () => ({ connectionId: "1" }),
    isForward: () => false,
    forwardsFiles: () => false,
    compression: () => "medium",
    send: async (email) => void sent.push(email),
    onSaved() {},
    onDeleted() {},
    onClose,
    ...host,
  });
  // The HTML equals the text here, so what is stored can be compared with what was written.
  const write = (text: string) => composer.edit({ body: { text, isBlank: !text, html: () => text } });
  return { ...composer, write, sent, onClose, question: () => composer.store.getState().question };
}

// The keys come at 0, 1050 and 2100 ms. The save at 3000 takes the last text along, and its answer
// is there at 3100, before the check at 3150.
test("a save comes three seconds after the first key, also while the typing goes on", async () => {
  const { write } = open();
  for (const text of ["一", "一二", "一二三"]) {
    write(text);
    await pass(1050);
  }
  expect(stored()).toEqual(["一二三"]);
  expect(saves).toMatchObject([{ id: null, threadId: null, connectionId: "1" }]);
});

test("a mail that is written slowly is saved once it is complete", async () => {
  const { write, edit } = open({});
  edit({ to: ADDRESSED.to });
  await pass(5000);
  write("正文");
  await pass(5000);
  expect(saves).toEqual([]);
  edit({ subject: "周报" });
  // Three seconds until the save and 100 ms for its answer.
  await pass(3100);
  expect(stored()).toEqual(["正文"]);
});

test("half a mail lies in this browser until the server has it, or it is given up", async () => {
  const { write, edit, closeAndLose } = open({});
  write("先写正文");
  await pass(3100);
  expect([saves, kept()]).toEqual([[], [expect.objectContaining({ message: "先写正文" })]]);
  edit(ADDRESSED);
  await pass(3200);
  expect([stored(), kept()]).toEqual([["先写正文"], []]);
  // Without a subject it is half a mail again, so the change goes to the browser although the
  // server has a draft.
  edit({ subject: "" });
  await pass(3100);
  expect(kept()).toHaveLength(1);
  closeAndLose();
  expect(kept()).toEqual([]);
});

test("what is typed on while a save has no answer lies in this browser, and then in the same draft", async () => {
  answerMs = 20_000;
  const { write } = open();
  write("开头");
  await pass(3000);
  write("开头，第一句");
  await pass(3000);
  expect(kept()).toMatchObject([{ message: "开头，第一句" }]);
  // The first save left at 3000 ms and is answered now, at 23,000. The second must leave at once,
  // or its answer would not be there by 43,000.
  await pass(answerMs - 3000);
  expect([stored(), kept()]).toMatchObject([["开头"], [{ message: "开头，第一句" }]]);
  await pass(answerMs);
  expect([stored(), kept()]).toEqual([["开头，第一句"], []]);
});

test("closing during the first save updates that draft", async () => {
  const { write, close, onClose } = open();
  write("前");
  // The save has left at 3000 ms and is answered at 3100, so the closing falls in between. The
  // next save has to wait for that answer to learn the draft's id.
  await pass(3010);
  write("前后");
  close();
  close();
  await pass(10_000);
  expect(saves.map(({ id }) => id)).toEqual([null, "draft-1"]);
  expect(stored()).toEqual(["前后"]);
  expect(toasts).toEqual(["Draft saved"]);
  expect(onClose).toHaveBeenCalledOnce();
});

test("a server that is down is told of once, makes closing ask, and gets the text when it is back", async () => {
  const { write, close, question, onClose } = open();
  write("前");
  await pass(3100);
  isDown = true;
  write("前后");
  // Long enough for several tries, of which only the first failure may show a toast.
  await pass(10_000);
  close();
  await pass(300);
  expect([toasts, question()]).toEqual([["Failed to save draft"], "close"]);
  expect(onClose).not.toHaveBeenCalled();
  isDown = false;
  // The tries go on while the question is still open.
  await pass(3100);
  expect(stored()).toEqual(["前后"]);
});

test("without an answer Escape leaves at once, and the text is kept", async () => {
  answerMs = 20_000;
  const saving = open();
  saving.write("还在保存");
  saving.close();
  // Far less than the 20 seconds of the answer: closing gives up waiting, but the save itself runs
  // on and reports later.
  await pass(600);
  expect(saving.onClose).toHaveBeenCalledOnce();
  expect([toasts, kept()]).toMatchObject([[], [{ message: "还在保存" }]]);
  await pass(answerMs);
  expect([toasts, stored()]).toEqual([["Draft saved"], ["还在保存"]]);

  answerMs = 100;
  // This kind of error leaves open whether the mail has gone, unlike the plain error in the test
  // of a failed send, which is told as not sent.
  const lost = new TRPCClientError("无法连接");
  const sending = open(ADDRESSED, { send: () => new Promise((_, fail) => setTimeout(fail, 20_000, lost)) });
  sending.write("还在发送");
  sending.send();
  await pass(200);
  sending.close();
  expect(sending.onClose).toHaveBeenCalledOnce();
  await pass(20_000);
  expect(stored()).toEqual(["还在保存", "还在发送"]);
  // Nobody knows yet whether it has gone, and then one truth takes the place of the other.
  const state = sending.store.getState;
  expect([toasts.at(-1), state().sendFailure]).toEqual([
    expect.stringMatching(/^No answer.*may have been sent/),
    expect.stringMatching(/may have been sent/),
  ]);
  sending.learnSent();
  expect(state()).toMatchObject({ isSent: true, sendFailure: undefined });
});

test("a draft that has lost its subject is not called saved", async () => {
  const { write, edit, close, question } = open({ ...ADDRESSED, draftId: "old" });
  edit({ subject: "" });
  write("新的内容");
  // Resolves although the clock stands still, since no request is made.
  await close();
  expect([saves, toasts, question()]).toEqual([[], [], "close"]);
});

test.each([
  ["discard", []],
  ["closeAndLose", ["前"]],
] as const)("%s during the first save: nothing is saved after it", async (way, left) => {
  const composer = open();
  composer.write("前");
  // The first save is under way and will still reach the server. Discarding has to delete that
  // draft too, while `closeAndLose` leaves it with its old text.
  await pass(3010);
  composer.write("前后");
  composer[way]();
  // Three ways to save are tried after the end, and none may bring the later text to the server.
  composer.saver.setLeft(true);
  composer.saver.save();
  composer.saver.saveWhileLeaving();
  await pass(10_000);
  expect(stored()).toEqual(left);
});

test("a mail whose save failed is sent as unsaved, and no draft appears afterwards", async () => {
  const { write, send, sent, store } = open({ ...ADDRESSED, cc: ["bob@example.com"] });
  write("正文");
  // A hidden row keeps its addresses in the state, but they must not travel with the mail.
  store.setState({ showsCc: false });
  isDown = true;
  send();
  send();
  // Lets the save before the send fail at 100 ms, before the server is back. A later try would
  // then succeed and show up as a draft.
  await pass(150);
  isDown = false;
  await pass(10_000);
  expect(sent).toMatchObject([{ message: "正文", cc: undefined, draftId: undefined, isSaved: false }]);
  expect(stored()).toEqual([]);
});

test("a mail without a subject has a draft once it is sent, by which the server knows it again", async () => {
  const { write, send, sent } = open({ to: ADDRESSED.to });
  write("正文");
  // Typing alone saves nothing without a subject, whereas sending does, and so the mail gets its
  // `draftId`.
  await pass(5000);
  expect(saves).toEqual([]);
  send();
  await pass(150);
  expect(sent).toMatchObject([{ draftId: "draft-1", isSaved: true }]);
});

test("a mail that another window has sent goes again only on the user's word, and what was typed on stays", async () => {
  const { write, send, sendAgain, sent, question } = open({ ...ADDRESSED, draftId: "old" });
  // The server tells this in its answer to the save that goes before the send, so the text is
  // stored before the question comes up.
  isSent = true;
  write("又写的");
  send();
  await pass(300);
  expect([sent, question(), stored()]).toEqual([[], "sent", ["又写的"]]);
  sendAgain();
  await pass(10);
  expect(sent).toMatchObject([{ message: "又写的", sendsAgain: true }]);

  // With nothing changed there is nothing to save or to ask, so this one closes at once.
  const untouched = open({ ...ADDRESSED, draftId: "old" });
  untouched.learnSent();
  untouched.close();
  await pass(10);
  expect(untouched.onClose).toHaveBeenCalledOnce();
  expect(toasts).toEqual([]);
});

test("files without a word are kept like any other mail", async () => {
  const { attachments, close, question } = open({ subject: "合同" });
  attachments.add([new File([], "合同.pdf")]);
  // The clock has to move while `close` is waiting, so both run together. The file makes the mail
  // worth asking about, and the missing recipient keeps it from being saved.
  await Promise.all([close(), pass(10)]);
  expect([saves, question()]).toEqual([[], "close"]);
});

test("a failed send leaves the message open and its draft in place", async () => {
  const { write, send, onClose, store } = open(ADDRESSED, {
    send: () => Promise.reject(new Error("拒收")),
  });
  write("前");
  send();
  // Saving the draft does not make a success of it.
  await pass(3100);
  expect(store.getState()).toMatchObject({
    sendFailure: "This message was not sent. 拒收",
    saveStatus: "saved",
  });
  write("前后");
  expect(store.getState().sendFailure).toBeUndefined();
  await pass(3100);
  expect([toasts, stored()]).toEqual([["Failed to send email"], ["前后"]]);
  expect(onClose).not.toHaveBeenCalled();
});

test.each([
  { start: {}, text: "正文", outcome: "Add at least one recipient" },
  { text: "", outcome: "Your message is empty" },
  { text: "", host: { isForward: () => true }, outcome: "sent" },
  { start: { ...ADDRESSED, attachments: [new File([], "a.pdf")] }, text: "", outcome: "sent" },
  { text: "正文", typed: "bob@example", outcome: "Please enter a valid email address" },
  { text: "正文", typed: ADDRESSED.to[0], outcome: "sent" },
  { text: "It is attached", outcome: "attachment" },
  { text: "It is attached", host: { forwardsFiles: () => true }, outcome: "sent" },
])("sending $text ends in: $outcome", async ({ start, text, typed, host, outcome }) => {
  // Rows without `start` or `host` pass undefined, so the defaults of `open` hold for them.
  const { write, send, sent, question, store } = open(start, host);
  write(text);
  if (typed) store.setState({ typed: { to: typed, cc: "", bcc: "" } });
  send();
  await pass(150);
  // A question counts before a toast, and a mail that went out before both.
  expect(sent.length > 0 ? "sent" : (question() ?? toasts[0])).toBe(outcome);
});

test.each([
  { files: ["a.pdf", "b.pdf"], left: ["b.pdf"] },
  { files: ["a.pdf"], left: [] },
])(
  "of $files without the first, $left travel when they change and once the draft is another",
  async ({ files, left }) => {
    const { write, attachments } = open();
    attachments.add(files.map((name) => new File([], name)));
    attachments.remove(0);
    for (const text of ["一", "二", "三"]) {
      // The third save names a draft that is gone and is answered with a new id. That draft lacks
      // the files, so a fourth save follows with them, which is why three texts make four saves.
      if (text === "三") drafts.clear();
      write(text);
      await pass(3300);
    }
    expect(saves.map((save) => save.attachments?.length)).toEqual([
      left.length,
      undefined,
      undefined,
      left.length,
    ]);
    expect([...drafts.values()]).toMatchObject([
      { message: "三", attachments: left.map((name) => ({ name })) },
    ]);
  },
);

test("the text is saved while a file is on its way, and the file once it has come", async () => {
  const { write, attachments, store } = open();
  const names = () => saves.map((save) => save.attachments?.map(({ name }) => name));
  // The upload takes eight seconds and then fails.
  [uploadMs, isDown] = [8000, true];
  attachments.add([new File([], "扫描.pdf")]);
  await pass(8100);
  expect(store.getState().failedFiles).toHaveLength(1);
  isDown = false;
  write("见附件");
  await pass(3200);
  // The empty list shows that the text did not wait for the file, and the mail still counts as
  // changed because of it.
  expect([stored(), names().at(-1)]).toEqual([["见附件"], []]);
  expect(store.getState()).toMatchObject({ isChanged: true });
  // The upload is tried again along with the save and takes eight seconds. The save that names the
  // file comes three seconds later, so twelve cover both.
  await pass(12_000);
  expect([names().at(-1), store.getState().failedFiles]).toEqual([["扫描.pdf"], []]);
  expect(store.getState()).toMatchObject({ isChanged: false });
});

test.each([
  ["send", { isSending: false, waitsTo: undefined }, 0],
  ["close", { waitsTo: undefined }, 1],
] as const)(
  "a second Escape gives up the wait for a file that was to %s the mail",
  async (way, state, closed) => {
    const composer = open();
    uploadMs = 60_000;
    composer.write("见附件");
    composer.attachments.add([new File([], "扫描.pdf")]);
    composer[way]();
    await pass(4000);
    expect(composer.store.getState().waitsTo).toBe(way);
    expect(composer.onClose).not.toHaveBeenCalled();
    composer.close();
    // Moves no time and only lets waiting promises settle, so the upload is still far from done.
    await pass(0);
    expect(composer.store.getState()).toMatchObject(state);
    expect([composer.sent, composer.onClose.mock.calls.length]).toEqual([[], closed]);
    // What a crash leaves names the file.
    await pass(4000);
    expect(kept()).toMatchObject([{ message: "见附件", awaited: [{ name: "扫描.pdf" }] }]);
  },
);

test("no save while a suggestion shows; one three seconds after it", async () => {
  const { write, ai } = open();
  write("请假");
  ai.writeBody([]);
  await pass(10_000);
  ai.dismiss();
  // Counted from the dismissal: nothing has left at 2900 ms, the save goes at 3000 and is answered
  // at 3100.
  await pass(2900);
  expect(saves).toEqual([]);
  await pass(200);
  expect(stored()).toEqual(["请假"]);
});

test("a composer that is taken away saves even half a mail, until the server has it", async () => {
  const { write, saver } = open({});
  write("还没有");
  // As a phone does, which may then end the page.
  await Promise.all([saver.saveHidden(), pass(150)]);
  expect(stored()).toEqual(["还没有"]);
  write("还没有收件人");
  // Saving while hidden was an exception: back at the keyboard, half a mail stays off the server
  // again.
  await pass(5000);
  expect(saves).toHaveLength(1);
  isDown = true;
  // Once the composer is left, half a mail may go to the server, and a failed save is repeated.
  // `isOver` turns true only when one has succeeded.
  saver.setLeft(true);
  saver.save();
  await pass(200);
  expect(saver.isOver()).toBe(false);
  isDown = false;
  await pass(3100);
  expect([stored(), saver.isOver()]).toEqual([["还没有收件人"], true]);
});

test("the head of a new mail is text like any other, also without a body", async () => {
  const { edit, write, saver, askToDiscard, question } = open({});
  const head = () => [...drafts.values()].map(({ to, subject, message }) => [to, subject, message]);
  edit({ to: ADDRESSED.to });
  await pass(5000);
  expect(saves).toEqual([]);
  edit({ subject: "周报" });
  await pass(3200);
  expect(head()).toEqual([["ann@example.com", "周报", ""]]);
  write("写了又删");
  await pass(3200);
  write("");
  // An address left unfinished in the row is saved behind the finished ones. On reopening, below,
  // it is no valid address and so returns to the input.
  edit({ typed: { to: "bob@exam", cc: "", bcc: "" } });
  askToDiscard();
  expect(question()).toBe("discard");
  saver.setLeft(true);
  saver.save();
  await pass(200);
  expect(head()).toEqual([["ann@example.com, bob@exam", "周报", ""]]);

  const again = open({ to: ["ann@example.com", "bob@exam"] });
  expect(again.store.getState()).toMatchObject({ to: ["ann@example.com"], typed: { to: "bob@exam" } });
});

// In a new mail the subject counts as the user's text, as the test above shows; in a reply it is
// filled in beforehand and is no reason for a draft.
test.each([
  ["a reply with nothing but its prefilled head", { place: () => ({ replyToMessageId: "7" }) }, "edit"],
  ["a mail that was discarded", {}, "discard"],
] as const)("%s leaves no draft", async (_, host, way) => {
  const composer = open({}, host);
  composer.edit({ subject: "Re: 周报" });
  composer[way]({});
  composer.saver.setLeft(true);
  composer.saver.save();
  await pass(200);
  expect(saves).toEqual([]);
});

test("a subject that is typed while the AI looks for one stays", async () => {
  const { write, edit, ai, store } = open({});
  write("请假三天");
  ai.writeSubject();
  // The request is under way with an empty subject remembered, which no longer matches when the
  // answer comes at 100 ms, so the answer is dropped.
  edit({ subject: "我的标题" });
  await pass(200);
  expect(store.getState()).toMatchObject({ subject: "我的标题", isWritingSubject: false });
});
