/*
 * Runs `createKeptForm` against a make-believe server, the variable `stored`, with fake timers, a
 * storage in memory and stubbed browser globals. `open` plays a tab: its form reads copies of
 * `stored`, and `end` closes it so that the next tab can find what it left. `save` writes the form
 * into `stored` and then has the edits forgotten. A test plays another device by assigning to
 * `stored` directly, and then looks at the form's state, at `stored` or at the storage. Server,
 * storage and locks begin anew before each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { ApiError } from "../api";
import { isSameJson } from "../keep-known";
import { createCall, memoryStorage } from "../testing";
import { createKeptForm, type KeptFormOptions } from "./createKeptForm";

interface Meeting {
  title: string;
  text: string;
  date: string;
  time: string;
}

/**
 * Date and time carry the same name, which makes them one part: they are compared, asked about and
 * dropped together.
 */
const FIELD_NAMES = { title: "标题", text: "描述", date: "时间", time: "时间" };
const BLANK: Meeting = { title: "", text: "", date: "", time: "" };

/** What the server has. */
let stored: Meeting;
let storage: ReturnType<typeof memoryStorage>;
/**
 * Kept so that forms which a test leaves open are stopped as well.
 */
let stops: (() => void)[];

beforeEach(() => {
  vi.useFakeTimers();
  stored = { title: "评审", text: "旧", date: "1 日", time: "9 点" };
  storage = memoryStorage();
  stops = [];
  vi.stubGlobal("localStorage", storage);
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("document", Object.assign(new EventTarget(), { hidden: false }));
  vi.stubGlobal("navigator", { onLine: true, locks: createLocks() });
});
afterEach(() => {
  // Before the globals go: stopping a form may still flush waiting text into the storage.
  for (const stop of stops) stop();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/** Of the browser: one tab at a time has a name. */
function createLocks() {
  const held = new Set<string>();
  return {
    async request(name: string, _: object, work: (lock: object | null) => unknown) {
      // A name that is taken is answered at once with null instead of waiting for it.
      if (held.has(name)) return work(null);
      held.add(name);
      // The name stays taken for as long as the promise of `work` is pending.
      await work({ name });
      held.delete(name);
    },
  };
}

/**
 * Moves no time on, but runs the timers that are due and lets pending promises continue. The
 * form's first read is such a timer, with a delay of 0.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

/** A meeting without a date has no time either. */
const asStored = (form: Meeting) => (form.date ? form : { ...form, time: "" });

/** Opens the form in a tab of its own, with the record as its page has once loaded it. */
async function open(isNew = false, opening: Partial<KeptFormOptions<Meeting, Meeting>> = {}) {
  // The record and each answer are copies, so a later assignment to `stored` reaches the form only
  // through a read. A new form has no `read` and therefore never finds a part changed twice.
  const form = createKeptForm<Meeting, Meeting>(7, {
    place: `event:${isNew ? "new" : 1}`,
    record: isNew ? BLANK : { ...stored },
    formOf: (record) => record,
    read: isNew ? undefined : async () => ({ ...stored }),
    fieldNames: FIELD_NAMES,
    asStored,
    keepsRecord: true,
    ...opening,
  });
  const stop = form.start();
  stops.push(stop);
  await settle();
  // Work under way finishes before the stop, and the second `settle` lets go of what the tab held
  // before another one opens.
  return { ...form, end: () => settle().then(stop).then(settle) };
}

/** Stores the form as the rooms do. */
const save = (form: Awaited<ReturnType<typeof open>>) =>
  form.save(async (now) => {
    stored = { ...now };
    // A successful `save` does not clear the kept text by itself; its caller has to.
    form.forgetEdits();
  });

test("fields that nobody touched follow another device, and what was typed stays", async () => {
  const form = await open();
  form.change({ title: "评审会" });
  stored.text = "在手机上写的";
  window.dispatchEvent(new Event("focus"));
  await settle();
  expect(form.getState().form).toMatchObject({ title: "评审会", text: "在手机上写的" });

  // Typing the known title again leaves no edit, so the title follows the phone too.
  form.change({ title: "评审" });
  stored.title = "手机上的标题";
  window.dispatchEvent(new Event("focus"));
  await settle();
  expect(form.getState()).toMatchObject({ form: { title: "手机上的标题" }, isEdited: false });
});

test.each([
  ["keepOwn", "旧，加一个字"],
  ["takeTheirs", "旧\n一整段"],
] as const)("a text that was changed on both sides waits for a choice: %s", async (choice, expected) => {
  const form = await open();
  form.change({ text: "旧，加一个字" });
  stored.text = "旧\n一整段";
  await expect(save(form)).rejects.toThrow("「描述」在别处也改过");
  expect(stored.text).toBe("旧\n一整段");
  expect(form.getState()).toMatchObject({
    form: { text: "旧，加一个字" },
    changedTwice: [{ name: "描述", theirs: "旧\n一整段" }],
  });
  // `keepOwn` takes their text as the one that was typed over, so the next save does not ask
  // again; `takeTheirs` drops the edit.
  form[choice]("描述");
  await save(form);
  expect(stored.text).toBe(expected);
});

test("a date and its time are one question, and nobody is asked about the same text twice", async () => {
  const form = await open();
  // The time is edited here and the date there, which makes one question showing both of their
  // values. The titles differ only in a space at the end and raise none.
  form.change({ time: "10 点", title: "评审会 " });
  Object.assign(stored, { date: "2 日", title: "评审会" });
  await expect(save(form)).rejects.toThrow("「时间」在别处");
  expect(form.getState().changedTwice).toEqual([{ name: "时间", theirs: "2 日 9 点" }]);
});

test.each([
  { name: "typing on", next: "一二三" },
  { name: "undoing", next: "旧" },
  { name: "typing on after a reload", next: "一二三", reloads: true },
])("a save whose answer was lost is no change by others: $name", async ({ next, reloads }) => {
  let form = await open();
  form.change({ text: "一二" });
  const answerLost = form.save(async (now) => {
    stored = { ...now, text: now.text.trim() };
    throw new Error("网络连接失败");
  });
  await expect(answerLost).rejects.toThrow("网络连接失败");
  if (reloads) {
    // The reopened form begins with a record that already says "一二". Only the fingerprints kept
    // beside the edits tell it that this was its own doing.
    form.change({ text: "一二，" });
    await form.end();
    form = await open();
  }
  // "旧" equals the last record known here, yet it must count as an edit: after the lost answer the
  // server may hold "一二".
  form.change({ text: next });
  await save(form);
  expect(stored.text).toBe(next);

  // What was sent excuses only itself: a text that was never sent from here is still a question.
  form.change({ text: "四" });
  stored.text = "在手机上写的";
  await expect(save(form)).rejects.toThrow("「描述」在别处也改过");
});

test("a save whose answer was lost is known again by what the server has made of it", async () => {
  const form = await open();
  // The time "9 点" is still in the form, while the server empties it along with the date. The
  // fingerprints are taken after `asStored`, so the empty pair is recognised as the form's own
  // save.
  form.change({ date: "" });
  const answerLost = form.save(async (now) => {
    stored = asStored(now);
    throw new Error("网络连接失败");
  });
  await expect(answerLost).rejects.toThrow("网络连接失败");
  await save(form);
  expect(form.getState().changedTwice).toEqual([]);
});

describe("while a save is on its way", () => {
  // `current` is what makes the form read again and send once more; an error without it goes
  // straight to the caller.
  const refusal = new ApiError("内容已在其他设备更新", { status: 409, current: {} });

  /** Stores the form unless the record is another one than it began from, as it is after `meanwhile`. */
  async function saveWhile(form: Awaited<ReturnType<typeof open>>, meanwhile: Partial<Meeting>) {
    // Popped by the first sending; later ones get undefined, which `Object.assign` ignores, so
    // only one sending is overtaken.
    const changes = [meanwhile];
    await form.save(async (now, newest) => {
      Object.assign(stored, changes.pop());
      // `newest` was read before the change from `meanwhile`, so the first sending is refused and
      // the second, after a new read, matches.
      if (!isSameJson(newest, stored)) throw refusal;
      stored = { ...now };
    });
  }

  test.each([
    ["another field that is changed elsewhere stays", { title: "手机上的标题" }],
    ["an earlier save that arrives late is no change by others", { text: "旧，加一个字" }],
  ])("%s", async (_, meanwhile) => {
    const form = await open();
    form.change({ text: "旧，加一个字" });
    await saveWhile(form, meanwhile);
    // In the second case the text on the server equals what the first sending noted as sent, so
    // the repeat goes through without a question.
    expect(stored).toEqual({ title: "评审", date: "1 日", time: "9 点", text: "旧，加一个字", ...meanwhile });
  });

  test("a text that is changed elsewhere too waits for a choice", async () => {
    const form = await open();
    form.change({ text: "旧，加一个字" });
    await expect(saveWhile(form, { text: "旧\n一整段" })).rejects.toThrow("「描述」在别处也改过");
    expect(stored.text).toBe("旧\n一整段");
    expect(form.getState().changedTwice).toEqual([{ name: "描述", theirs: "旧\n一整段" }]);
    form.keepOwn("描述");
    await saveWhile(form, {});
    expect(stored.text).toBe("旧，加一个字");
  });

  test("a server that refuses every time is not asked for ever", async () => {
    const form = await open();
    form.change({ text: "一二" });
    // Five sendings are made, and the refusal of the last one reaches the caller.
    await expect(form.save(() => Promise.reject(refusal))).rejects.toThrow(refusal.message);
  });
});

test("an ended page leaves its text to the next one, until that has stored it", async () => {
  const first = await open();
  first.change({ text: "写到一半" });
  await first.end();
  stored.title = "手机上的标题";
  const second = await open();
  expect(second.getState().form).toMatchObject({ title: "手机上的标题", text: "写到一半" });
  await save(second);
  await second.end();
  // Saving has to remove the text that the first page left, and ending must not write it again.
  expect(storage.entries()).toEqual({});
});

test("a storage without room for the record takes the text alone", async () => {
  const { setItem } = storage;
  storage.setItem = (key, value) => {
    if (value.length > 100) throw new Error("QuotaExceededError");
    setItem(key, value);
  };
  // 90 characters of date push the edits with the record over the limit of 100, so that write
  // throws and the edits are written without it.
  stored.date = "1 日".repeat(30);
  const first = await open();
  first.change({ text: "写到一半" });
  await first.end();
  expect((await open()).getState().form.text).toBe("写到一半");
});

test("a text given up right after a long paste does not come back", async () => {
  const form = await open();
  // Above 20,000 characters storing waits for a timer. `forgetEdits` has to settle that write
  // before it removes the entry, or it would come back later.
  form.change({ text: "字".repeat(30_000) });
  form.forgetEdits();
  await form.end();
  expect(storage.entries()).toEqual({});
});

test("two tabs keep two texts, and neither takes the other's away or brings it back", async () => {
  const [one, two] = [await open(true), await open(true)];
  one.change({ title: "甲" });
  two.change({ title: "乙" });
  await save(two);
  await two.end();
  const three = await open(true);
  // The third tab gets neither the text that was saved nor the one that the first tab, still open,
  // holds.
  expect(three.getState().form.title).toBe("");
  three.change({ title: "丙" });
  await one.end();
  await three.end();
  // Two texts were left, so two tabs find one each and the third begins blank.
  const later = [await open(true), await open(true), await open(true)];
  expect(later.map((form) => form.getState().form.title)).toEqual(["甲", "丙", ""]);
});

test("a new record keeps its key while no answer comes, but not for other words of a later form", async () => {
  const keys: string[] = [];
  const lose = (_: Meeting, __: Meeting, key: string) => {
    keys.push(key);
    const call = createCall();
    call.fail();
    return call.promise;
  };
  const form = await open(true);
  form.change({ title: "甲" });
  await expect(form.save(lose)).rejects.toThrow();
  // Other words in the same form keep the key, since the first sending may have made the record
  // already.
  form.change({ title: "甲乙" });
  await expect(form.save(lose)).rejects.toThrow();
  await form.end();
  const next = await open(true);
  await expect(next.save(lose)).rejects.toThrow();
  expect(new Set(keys).size).toBe(1);
  await next.end();
  const other = await open(true);
  // This form has only found the key and not sent under it, so a change of words gives the key up
  // and a second one is made.
  other.change({ title: "丙" });
  await expect(other.save(lose)).rejects.toThrow();
  expect(new Set(keys).size).toBe(2);
});

test("text left by an ended page comes back, but not over the day on which the form is opened", async () => {
  const form = await open(true);
  form.change({ title: "甲", date: "3 日", time: "11 点" });
  await form.end();
  for (const [date, time] of [
    ["3 日", "11 点"],
    ["4 日", ""],
  ] as const) {
    // With "3 日" chosen, the date left behind agrees and its time returns. With "4 日" it
    // disagrees, so date and time are dropped together while the title "甲" stays.
    const next = await open(true, { record: { ...BLANK, date }, chosen: ["date"] });
    expect(next.getState().form).toEqual({ ...BLANK, title: "甲", date, time });
    await next.end();
  }
});
