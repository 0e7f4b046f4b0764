import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall, memoryStorage } from "@/core/testing";
import { mailOf } from "../testing";
import { createReply, openReply } from "./reply";

const server = vi.hoisted(() => ({ saveReplyDraft: vi.fn(), generateReply: vi.fn(), sendEmail: vi.fn() }));
vi.mock("@/core/api", () => ({ api: { mail: server } }));

const toast = { success: vi.fn(), error: vi.fn(), info: vi.fn(), toast: vi.fn() };
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

function typedReply(subject = "合同") {
  const reply = createReply(mailOf(5, { subject }), toast);
  reply.editSavedDraft();
  reply.type(" 收到 ");
  return reply;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  vi.stubGlobal("localStorage", memoryStorage());
  vi.stubGlobal("confirm", () => true);
  server.saveReplyDraft.mockImplementation(async (_id, draft_content) => ({ draft_content }));
});
afterEach(() => vi.useRealTimers());

test("what an earlier version has kept of a reply is still there", () => {
  localStorage.setItem("kelvadore:typed:7:mail-reply:5", "昨天写了一半");
  expect(createReply(mailOf(5), toast, 7).getState()).toMatchObject({
    savedDraft: "昨天写了一半",
    draftStatus: "failed",
  });
});

test("typing is saved after a pause, and at once on leaving", async () => {
  const reply = typedReply();
  await pass(649);
  reply.type("收到，");
  await pass(650);
  expect(reply.getState()).toMatchObject({ draftStatus: "saved", savedDraft: "收到，" });
  reply.type("收到，谢谢");
  reply.leave();
  expect(server.saveReplyDraft.mock.calls).toEqual([
    [5, "收到，", [""]],
    [5, "收到，谢谢", ["收到，"]],
  ]);
});

test("a draft that another device has written on stays until the user has chosen", async () => {
  const conflict = Object.assign(new Error("别处也改过"), { status: 409, current: "手机上写的" });
  const typeBeside = async () => {
    server.saveReplyDraft.mockReset().mockRejectedValueOnce(conflict);
    server.saveReplyDraft.mockImplementation(async (_id, draft_content) => ({ draft_content }));
    const reply = typedReply();
    await pass(650);
    expect(reply.getState()).toMatchObject({ theirs: "手机上写的", text: " 收到 " });
    reply.type("收到，谢谢");
    await pass(650);
    expect(server.saveReplyDraft).toHaveBeenCalledOnce();
    return reply;
  };
  (await typeBeside()).keepOwn();
  await pass(0);
  expect(server.saveReplyDraft).toHaveBeenLastCalledWith(5, "收到，谢谢", ["手机上写的"]);

  const reply = await typeBeside();
  reply.takeTheirs();
  reply.leave();
  await pass(0);
  expect(reply.getState()).toMatchObject({ theirs: null, text: "手机上写的" });
  expect(server.saveReplyDraft).toHaveBeenCalledOnce();
});

test("a save that failed is told, and tried again on leaving", async () => {
  server.saveReplyDraft.mockRejectedValueOnce(new Error(""));
  const reply = typedReply();
  await pass(650);
  expect(toast.error).toHaveBeenCalledWith("回复草稿保存失败");
  reply.leave();
  await pass(0);
  expect(reply.getState().savedDraft).toBe(" 收到 ");
});

test("an editor that is closed before its text is saved opens with all of it, and no draft replaces it unasked", async () => {
  server.saveReplyDraft.mockRejectedValue(new Error(""));
  const reply = typedReply();
  reply.cancel();
  reply.editSavedDraft();
  expect(reply.getState().text).toBe(" 收到 ");
  await pass(650);
  reply.cancel();
  const ask = vi.fn(() => false);
  vi.stubGlobal("confirm", ask);
  await reply.generate("brief");
  expect(ask).toHaveBeenCalledOnce();
  expect(reply.getState().savedDraft).toBe(" 收到 ");

  server.saveReplyDraft.mockReset().mockResolvedValue({ draft_content: " 收到 " });
  reply.leave();
  expect(server.saveReplyDraft).toHaveBeenCalledOnce();
});

test("a text that no save has taken waits for the next visit, which saves it", async () => {
  server.saveReplyDraft.mockRejectedValue(new Error(""));
  typedReply().leave();
  await pass(0);
  server.saveReplyDraft.mockImplementation(async (_id, draft_content) => ({ draft_content }));

  const visit = () => createReply(mailOf(5), toast);
  const next = visit();
  expect(next.getState().savedDraft).toBe(" 收到 ");
  next.saveNow();
  await pass(0);
  expect(server.saveReplyDraft).toHaveBeenLastCalledWith(5, " 收到 ", [""]);
  expect(visit().getState().savedDraft).toBe("");
});

test("a reply that is left and opened again during slow saves has its last words, and no conflict with itself", async () => {
  let stored = "";
  server.saveReplyDraft.mockImplementation(async (_id, draft_content, replaces) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    if (stored !== draft_content && !replaces.includes(stored))
      throw Object.assign(new Error("别处也改过"), { status: 409, current: stored });
    stored = draft_content;
    return { draft_content };
  });
  const visit = () => {
    const reply = openReply(mailOf(5, { draft: { draft_content: stored } }), toast, 7);
    reply.saveNow();
    reply.editSavedDraft();
    return reply;
  };
  let text = "";
  for (const typingFor of [700, 700, 300, 1200]) {
    const reply = visit();
    expect(reply.getState().text).toBe(text);
    for (const letter of "收到") {
      text += letter;
      reply.type(text);
      await pass(typingFor);
    }
    reply.leave();
  }
  await pass(10_000);
  expect([stored, visit().getState().theirs, toast.error.mock.calls]).toEqual([text, null, []]);
});

test.each([
  ["合同", "Re: 合同"],
  ["Re: 合同", "Re: 合同"],
  ["RE: 合同", "Re: RE: 合同"],
])("the reply to %j goes out once, after ten seconds", async (subject, answered) => {
  const reply = typedReply(subject);
  reply.confirmSend();
  reply.confirmSend();
  await pass(9999);
  expect(server.sendEmail).not.toHaveBeenCalled();
  await pass(20_000);
  expect(server.sendEmail.mock.calls).toEqual([
    [
      { account_id: 1, to: "lin@example.com", subject: answered, body: "收到", source_email_id: 5 },
      expect.any(String),
    ],
  ]);
  expect(reply.getState()).toMatchObject({ isEditing: false, text: "", savedDraft: "" });
});

test("a reply goes where the sender wants it", async () => {
  const reply = createReply(mailOf(5, { reply_to: "客户 <li@example.com>" }), toast);
  reply.type("收到");
  reply.confirmSend();
  await pass(10_000);
  expect(server.sendEmail.mock.calls).toMatchObject([[{ to: "客户 <li@example.com>" }, expect.any(String)]]);
});

test.each([
  ["undoSend", " 收到 "],
  ["cancel", ""],
  ["leave", " 收到 "],
] as const)("%s during the countdown sends nothing", async (action, text) => {
  const reply = typedReply();
  reply.confirmSend();
  await pass(7000);
  expect(reply.getState().secondsLeft).toBe(3);
  reply[action]();
  await pass(20_000);
  expect(server.sendEmail).not.toHaveBeenCalled();
  expect(reply.getState()).toMatchObject({ text, secondsLeft: null });
  expect(toast.toast).toHaveBeenCalledTimes(action === "leave" ? 1 : 0);
});

test("a text of the AI that was to be sent is the draft, even if the page goes before a save", async () => {
  server.generateReply.mockResolvedValue({ draft: "【演示】您好，已收到。" });
  const confirm = async () => {
    const reply = createReply(mailOf(5), toast);
    await reply.generate("brief");
    reply.confirmSend();
    return reply;
  };
  await confirm();
  vi.clearAllTimers();
  expect(createReply(mailOf(5), toast).getState().savedDraft).toBe("您好，已收到。");

  const reply = await confirm();
  await pass(2000);
  expect([reply.isUnfinished(), reply.getState().note]).toEqual([true, expect.stringContaining("演示")]);
  reply.leave();
  await pass(20_000);
  expect(server.saveReplyDraft).toHaveBeenLastCalledWith(5, "您好，已收到。", expect.anything());
  expect([reply.isUnfinished(), server.sendEmail.mock.calls]).toEqual([false, []]);
});

test("a late text of the AI does not replace a confirmed one, which a failed send keeps", async () => {
  const reply = typedReply();
  const drafting = createCall();
  server.generateReply.mockReturnValue(drafting.promise);
  server.sendEmail.mockRejectedValue(new Error("收件人被拒绝"));
  reply.generate("brief");
  reply.confirmSend();
  drafting.answer({ draft: "另一段话" });
  await pass(10_000);
  expect(toast.error).toHaveBeenCalledWith("发送失败: 收件人被拒绝");
  expect(reply.getState()).toMatchObject({
    isEditing: true,
    text: " 收到 ",
    isSending: false,
    sendFailure: "收件人被拒绝",
  });

  // It may have gone all the same, and its draft with it.
  reply.confirmSend();
  expect(reply.getState().sendFailure).toBe("");
  await pass(10_000);
  expect(server.saveReplyDraft).toHaveBeenCalledWith(5, " 收到 ", ["收到", ""]);
  const keys = server.sendEmail.mock.calls.map(([, key]) => key);
  expect([keys.length, new Set(keys).size]).toEqual([2, 1]);
});

test("the AI replaces its own text, the user's only when they agree, and never what they type meanwhile", async () => {
  const asked = vi.fn(() => false);
  vi.stubGlobal("confirm", asked);
  const reply = createReply(mailOf(5), toast);
  server.generateReply.mockResolvedValueOnce({ draft: "一" }).mockResolvedValueOnce({ draft: "二" });
  await reply.generate("brief");
  await reply.generate("brief");
  expect([reply.getState().text, asked.mock.calls]).toEqual(["二", []]);

  reply.type("二，周六到");
  await reply.generate("brief");
  expect(server.generateReply).toHaveBeenCalledTimes(2);
  asked.mockReturnValue(true);
  const drafting = createCall();
  server.generateReply.mockReturnValue(drafting.promise);
  const generating = reply.generate("brief");
  reply.type("二，周六中午到");
  drafting.answer({ draft: "三" });
  await generating;
  expect(reply.getState()).toMatchObject({ text: "二，周六中午到", isGenerating: false });

  // Nor in place of the draft of an earlier visit.
  asked.mockReturnValue(false);
  await createReply(mailOf(5, { draft: { draft_content: "回的" } }), toast).generate("brief");
  expect(server.generateReply).toHaveBeenCalledTimes(3);
});
