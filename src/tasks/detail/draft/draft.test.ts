import type { Todo } from "common/tasks";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "@/core/api";
import { createCall, memoryStorage } from "@/core/testing";
import { sampleTodo } from "../../testing";
import { createDraft } from "./draft";
import { formAfterSaving, formOf, payloadOf, type TodoSavePayload } from "./todo-form";

// Each test starts with its own storage. Within a test a second `open` finds what the first one
// stored, which is how a reload is played.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("sessionStorage", memoryStorage());
});
afterEach(() => void vi.useRealTimers());

/** A draft before a server that answers when the test says so, and pages that hand every answer back. */
function open(fields: Partial<Todo> = {}) {
  // The server's copy of the task. Only `change` replaces it, so an unanswered or refused save
  // leaves it alone.
  let record = sampleTodo({ title: "写周报", description: "一", ...fields });
  // Saves in the order of sending; `sent[1]` exists only once the draft has sent a second time.
  const sent: (TodoSavePayload & { answer(): Promise<void>; refuse(error: Error): Promise<void> })[] = [];
  // What the draft passes to `keep` instead of having it saved.
  const kept: Partial<TodoSavePayload>[] = [];
  const draft = createDraft(record, {
    formOf,
    afterSaving: formAfterSaving,
    // The same key for every draft, so that a second one in the same test reads the first one's
    // copy.
    storageKey: () => "draft",
    pause: 650,
    keep: ({ form, record }) => void kept.push(payloadOf(form, record, "single")),
    async send({ form, record }) {
      const payload = payloadOf(form, record, "single");
      const call = createCall<Error | null>();
      sent.push({
        ...payload,
        // The changed record reaches the draft before the save itself resolves. Advancing by 0 ms
        // then lets the waiting promise callbacks run.
        async answer() {
          change(payload);
          call.answer(null);
          await vi.advanceTimersByTimeAsync(0);
        },
        async refuse(error) {
          call.answer(error);
          await vi.advanceTimersByTimeAsync(0);
        },
      });
      // The call is answered with null for success or with an error, which is thrown here so that
      // the draft sees a rejected save.
      const error = await call.promise;
      if (error) throw error;
    },
  });
  /** The record changes on the server, and the page hears of it. */
  function change(patch: Partial<Todo>) {
    record = { ...record, ...patch, revision: record.revision + 1 };
    draft.receive(record);
  }
  const shown = () => {
    const { form, saveState } = draft.getState();
    return [form.title, form.description, saveState];
  };
  return { draft, sent, kept, change, shown };
}

// The second edit starts the 650 ms anew: after 600 + 649 ms nothing has gone out, and one more
// millisecond sends it.
test("typing is gathered, and what is typed during a save follows it", async () => {
  const { draft, sent, shown } = open();
  draft.edit({ description: "一二" });
  await vi.advanceTimersByTimeAsync(600);
  draft.edit({ description: "一二三 " });
  await vi.advanceTimersByTimeAsync(649);
  expect(sent).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(shown()).toEqual(["写周报", "一二三 ", "saving"]);

  draft.edit({ description: "一二三 四", title: "写周报 " });
  await vi.advanceTimersByTimeAsync(2000);
  // The pause has long passed, but the second save waits until the first is answered.
  expect(sent).toHaveLength(1);
  await sent[0]?.answer();
  expect(shown()).toEqual(["写周报 ", "一二三 四", "saving"]);
  await sent[1]?.answer();
  // The server keeps the title without the blank, after which the next word may follow here.
  expect(shown()).toEqual(["写周报 ", "一二三 四", "saved"]);
  // No third save follows: the blank after the title is trimmed in the payload, so it does not
  // count as a change.
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent.map(({ title, description }) => [title, description])).toEqual([
    ["写周报", "一二三 "],
    ["写周报", "一二三 四"],
  ]);
});

// Fields that were not touched here take the news, and the payload carries them along, so the save
// does not undo the other device's title or date.
test("a change from elsewhere joins what is being typed here", async () => {
  const { draft, sent, change, shown } = open();
  draft.edit({ description: "长长的说明" });
  change({ completed: true, title: "写月报", due_date: "2025-03-09" });
  expect(shown()).toEqual(["写月报", "长长的说明", "dirty"]);
  await vi.advanceTimersByTimeAsync(650);
  expect(sent[0]).toMatchObject({ title: "写月报", description: "长长的说明", due_date: "2025-03-09" });
  await sent[0]?.answer();
  expect(shown()).toEqual(["写月报", "长长的说明", "saved"]);
});

test("text stays under the typing hand when the same field changes elsewhere", async () => {
  const { draft, sent, change, shown } = open();
  draft.edit({ title: "我的标题" });
  change({ title: "手机上的标题", description: "手机上的说明" });
  expect(shown()).toEqual(["我的标题", "手机上的说明", "dirty"]);
  // A composition goes on in the text that news has replaced.
  draft.edit({ description: "一" }, { description: "一" });
  // The description had taken the news, but the edit before this one put the editor's own text
  // back as the base, so typing goes on from there.
  draft.edit({ description: "一二" });
  await vi.advanceTimersByTimeAsync(650);
  expect(sent).toMatchObject([{ title: "我的标题", description: "一二" }]);
});

test.each([
  ["did not reach the server", "一"],
  ["reached it, though no answer came", "一二"],
  ["lost against another device", "别处的"],
])("a reload keeps what was typed when the last save %s", (_, stored) => {
  const { draft } = open();
  draft.edit({ description: "一二" });
  // Sends "一二", which is never answered. The next edit therefore lives just in the draft and its
  // stored copy.
  draft.flush();
  draft.edit({ description: "一二三" });
  // Stands for the page after a reload, with what the server holds by then. In all three cases the
  // typed text wins, the untouched title comes from the server, and the draft still counts as
  // unsaved.
  const reloaded = open({ title: "别处的标题", description: stored }).draft;
  expect(reloaded.getState().form).toMatchObject({ title: "别处的标题", description: "一二三" });
  expect(reloaded.isSaved()).toBe(false);
});

test("a refusal that comes when nobody looks any more leaves the text to be kept", async () => {
  const { draft, sent, kept, change } = open();
  draft.edit({ title: "一二" });
  // The expectation is attached before the refusal comes, so that the rejection has a handler in
  // time.
  const left = expect(draft.leave()).rejects.toThrow("标题太长");
  // The list shows it ahead of the answer.
  change({ title: "一二" });
  // The list takes its early change back. Neither piece of news may make the draft believe that
  // its text was saved.
  change({ title: "写周报" });
  await sent[0]?.refuse(new ApiError("标题太长", { status: 400 }));
  await left;
  expect(kept).toMatchObject([{ title: "一二" }]);
  // With the text handed to `keep`, the draft has nothing left to save.
  expect(draft.isSaved()).toBe(true);
});

test("a window that closes during a save keeps no copy that could come back over newer text", () => {
  const { draft, kept } = open();
  draft.edit({ description: "一二" });
  draft.flush();
  // The save under way already carries the text, so handing over keeps nothing, and the draft
  // opened next shows the server's newer text.
  draft.handOver();
  expect(kept).toEqual([]);
  expect(open({ description: "别处的" }).draft.getState().form.description).toBe("别处的");
});

test("a refusal keeps the text until a later save takes it", async () => {
  const { draft, sent, shown, change } = open();
  draft.edit({ description: "一二" });
  const refusal = expect(draft.save()).rejects.toThrow("服务暂时异常");
  await sent[0]?.refuse(new ApiError("服务暂时异常", { status: 500 }));
  await refusal;
  expect(shown()).toEqual(["写周报", "一二", "error"]);
  // An unrelated change arrives after the failure; it must not wipe the refused text, which goes
  // out again after the pause.
  change({ pinned: true });
  await vi.advanceTimersByTimeAsync(650);
  await sent[1]?.answer();
  expect(shown()).toEqual(["写周报", "一二", "saved"]);
});

test("an empty title waits for a new one, and leaving brings the old one back", async () => {
  const { draft, sent } = open();
  draft.edit({ title: " ", description: "一二" });
  await vi.advanceTimersByTimeAsync(5000);
  // Even a forced save resolves without sending while the title is blank.
  await draft.save({ evenUnchanged: true });
  expect(sent).toHaveLength(0);
  draft.leave();
  // Checked without awaiting `leave`, so the save has to be sent before it first yields.
  expect(sent[0]).toMatchObject({ title: "写周报", description: "一二" });
});

test("an edit that is taken back sends nothing, unless asked to", async () => {
  const { draft, sent, shown } = open();
  draft.edit({ title: "写" });
  draft.edit({ title: "写周报" });
  await vi.advanceTimersByTimeAsync(5000);
  await draft.save();
  expect(sent).toHaveLength(0);
  expect(shown()[2]).toBe("saved");
  // Forced twice while the first is unanswered, and still only one save goes out.
  draft.save({ evenUnchanged: true });
  draft.save({ evenUnchanged: true });
  await sent[0]?.answer();
  expect(sent).toHaveLength(1);
});
