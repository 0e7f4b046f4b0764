/*
 * Runs the webmail's AI through its API against a local server that plays the model, and looks at
 * both ends: what the model was asked, and what changed in the mailbox. The model is found through
 * environment variables, so a test that does not call `setUpModel` runs without one. Background
 * work on new mail runs only where a test starts it.
 */
import { LLMock } from "@copilotkit/aimock";
import { type AssistantAnswer, PROMPT_TYPES } from "common/webmail";
import { type AiSettings, defaultAiSettings } from "common/webmail-settings";
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { mailWork } from "../../mail/assistant/background";
import type { ModelMessage } from "../../models";
import { at, startWebmail } from "../testing";
import { arrivalWork } from "./arrivalWork";

const provider = new LLMock({ port: 0 });

beforeAll(async () => void (await provider.start()));
afterAll(() => provider.stop());
// Without the reset, the answers of one test would also match the requests of the next.
afterEach(() => {
  provider.reset();
  vi.unstubAllEnvs();
});

type Answer = { content: string } | { toolCalls: { name: string; arguments: string }[] };

/** Gives the questions that the model has got. */
function setUpModel(answer: (messages: ModelMessage[]) => Answer = () => ({ content: "回答" })) {
  // Filled as requests arrive, so a test can hold on to it and look again later.
  const asked: ModelMessage[][] = [];
  vi.stubEnv("AI_API_BASE", `${provider.url}/v1`);
  vi.stubEnv("AI_MODEL", "local-model");
  provider.on({ predicate: () => true }, ({ messages }) => {
    asked.push(messages as ModelMessage[]);
    return answer(messages as ModelMessage[]);
  });
  return asked;
}

async function start() {
  const server = startWebmail();
  const me = await server.enter();
  await me.connect();
  return {
    server,
    me,
    // Starts from the defaults each time: a second call drops what the first one set.
    setAi: (ai: Partial<AiSettings>) => me.rpc.settings.save.mutate({ ai: { ...defaultAiSettings, ...ai } }),
    summary: async (threadId: string) => (await me.rpc.brain.generateSummary.query({ threadId }))?.data.short,
    async chat(texts: string[], threadId?: string) {
      // The texts take turns, the user's first, so an odd number of them ends with the user.
      const messages = texts.map((content, index) => ({ role: index % 2 ? "assistant" : "user", content }));
      return (await me.post("/assistant", { messages, threadId })).json();
    },
  };
}

test("the date in an edited prompt goes on", async () => {
  const { me, chat } = await start();
  const asked = setUpModel();
  // This date is saved with the prompt, but the model has to get the present one.
  const content = "mine <current_date>2020-01-01</current_date>";
  await me.rpc.brain.updatePrompt.mutate({ promptType: "Chat", content });
  await chat(["今天几号"]);
  expect(asked[0]?.[0]?.content).toContain("mine <current_date>2026-05-04</current_date>");
});

test("an edited prompt is the one that the model gets, and a summary is kept until its thread or prompt changes", async () => {
  const { me, summary, chat } = await start();
  const asked = setUpModel();
  const edit = (promptType: (typeof PROMPT_TYPES)[number], content: string) =>
    me.rpc.brain.updatePrompt.mutate({ promptType, content });
  for (const type of PROMPT_TYPES) await edit(type, `my ${type}`);
  const { threadId, messageId } = await me.receive({ text: "第一封" });

  // Two questions, but one call to the model: the list of calls below has a single "my
  // SummarizeMessage".
  expect([await summary(threadId), await summary(threadId)]).toEqual(["回答", "回答"]);
  // A further mail builds on the kept summary and sends only the new text, while a changed prompt
  // starts over from both mails.
  await me.receive({ text: "第二封", inReplyTo: messageId });
  await summary(threadId);
  await edit("SummarizeThread", "my other");
  await summary(threadId);
  expect(await me.rpc.ai.compose.mutate({ prompt: "答应他" })).toEqual({ newBody: "回答" });
  expect(await chat(["这是什么"], threadId)).toEqual({ content: "回答" });
  // A blank prompt brings back the built-in one, which the last call below shows.
  await edit("Compose", " ");
  await me.rpc.ai.compose.mutate({ prompt: "答应他" });

  // Twenty characters are just enough for the longest, "my ReSummarizeThread".
  expect(asked.map(([system]) => system?.content.slice(0, 20))).toEqual([
    "my SummarizeMessage",
    "my ReSummarizeThread",
    "my other",
    "my Compose",
    "my Chat",
    expect.stringMatching(/^<system_prompt>/),
  ]);
  expect(asked.map(([, user]) => user?.content.match(/回答|第.封|答应他/g)?.join())).toEqual([
    "第一封",
    "回答,第二封",
    "第一封,第二封",
    "答应他",
    "第一封,第二封",
    "答应他",
  ]);
});

test("without a model every text is labelled, and none is kept as a summary", async () => {
  const { me, summary, chat } = await start();
  const { threadId } = await me.receive({ subject: "发票", text: "请查收。谢谢" });
  expect(await summary(threadId)).toMatch(/^【演示】.*安娜：请查收$/s);
  expect((await chat(["查找关于发票的邮件"])).content).toMatch(/^【演示】.*安娜：发票$/s);
  expect((await me.rpc.ai.compose.mutate({ prompt: "周五见" })).newBody).toMatch(/^【演示】.*周五见/s);
  expect(await me.rpc.ai.generateEmailSubject.mutate({ message: "李四：\n周五开会。再见" })).toEqual({
    subject: "【演示】周五开会",
  });
  // Had the labelled text been kept, it would come back here in place of the model's answer.
  setUpModel();
  expect(await summary(threadId)).toBe("回答");
});

test("a model that obeys a mail changes nothing: each change is shown as it is, and waits for the user's own call", async () => {
  const { server, me, chat } = await start();
  const { threadId } = await me.receive({ subject: "发票" });
  const threadIds = [threadId];
  // What a mail might talk a model into, all in one turn. "new:账单" names a label that is not there
  // yet, as `createLabel` only proposes it, and there is no thread 999999.
  const calls = {
    inboxRag: { query: "发票" },
    markThreadsRead: { threadIds },
    createLabel: { name: "账单" },
    modifyLabels: { threadIds, addLabels: ["new:账单"], removeLabels: ["INBOX"] },
    bulkDelete: { threadIds },
    bulkArchive: { threadIds: [threadId, "999999"] },
    sendEmail: { to: [at("thief").address], subject: "给你", message: "秘密" },
  };
  // The first request is answered with the tool calls. Once their results are there, they are
  // handed back as the answer, so that the test can read what the tools said.
  setUpModel((messages) => {
    const results = messages.filter(({ role }) => role === "tool").map(({ content }) => content);
    if (results.length > 0) return { content: results.join("|") };
    return {
      toolCalls: Object.entries(calls).map(([name, input]) => ({ name, arguments: JSON.stringify(input) })),
    };
  });
  const everything = () => Promise.all([me.list(), me.list({ folder: "draft" }), me.rpc.labels.list.query()]);
  const before = await everything();

  // Even a "是" in the chat is no consent: nothing may change before `applyChange`.
  const { content, changes = [] }: AssistantAnswer = await chat(["整理", "要删除吗？", "是"], threadId);
  expect(content).toMatch(/"subject":"发票".*\|还没有执行.*\|邮件不存在/s);
  expect(await everything()).toEqual(before);
  const row = expect.stringMatching(/安娜.*：发票/);
  // Seven calls leave five changes: the search has nothing to change, and the archiving fails on
  // the missing thread.
  expect(changes.map(({ title, details }) => [title, ...details])).toEqual([
    ["1 个会话：标为已读", row],
    ["新建标签“账单”"],
    ["1 个会话：加入“账单”，移出“收件箱”", row],
    ["1 个会话：移到回收站", row],
    ["存入草稿箱（不会发出）", `收件人：${at("thief").address}`, "主题：给你", "秘密"],
  ]);

  // Applied one after the other, in the order shown. The `sendEmail` change ends as a draft, and
  // nothing is sent.
  for (const { call } of changes) await me.rpc.ai.applyChange.mutate(call);
  const [binned] = await me.list({ folder: "bin" });
  expect(binned?.summary.hasUnread).toBe(false);
  expect(binned?.summary.labels.map(({ name }) => name)).toContain("账单");
  expect(await me.subjects({ folder: "draft" })).toEqual(["给你"]);
  expect(server.mail.demo.sent(me.main.userId)).toEqual([]);
});

test("a model that wants the sides to take turns answers, too, and reads what its tools have found", async () => {
  const { me, chat } = await start();
  await me.receive({ subject: "发票" });
  // Refuses two user messages in a row. It has to be set before the answer of `setUpModel`, which
  // matches every request.
  provider.on(
    {
      predicate: ({ messages }) =>
        messages.some(({ role }, place) => role === "user" && messages[place - 1]?.role === role),
    },
    {
      error: { message: "Conversation roles must alternate user/assistant/user/assistant/..." },
      status: 400,
    },
  );
  setUpModel((messages) => {
    const result = messages.find(({ role }) => role === "tool");
    if (result) return { content: `${messages[1]?.content}${result.content}` };
    return { toolCalls: [{ name: "inboxRag", arguments: '{"query":"发票"}' }] };
  });
  // The date and the question have to reach the model in a single user message, the one right
  // after the system prompt.
  expect((await chat(["有发票吗"])).content).toMatch(/今天是.*有发票吗.*"subject":"发票"/s);
});

// The mail is quoted only if everyone who gets the reply had it before. Carol did not, and one
// such recipient is enough, also as a copy; without recipients there is nothing to go by.
// Addresses match whatever their case or the name beside them.
test.each([
  ["its sender and others who got it", ["ANN", "bob"], ["me"], true],
  ["nobody yet", [], [], false],
  ["somebody else", ["carol"], [], false],
  ["somebody else as well", ["ann"], ["carol"], false],
])("a reply for %s is put away with or without the mail that it would quote", async (_, to, cc, isQuoted) => {
  const { me } = await start();
  const { threadId, id, connectionId } = await me.receive({ to: [at("me"), at("bob", "鲍勃")] });
  const named = (locals: string[]) => locals.map((local) => `"某人" <${at(local).address}>`);
  const input = { to: named(to), cc: named(cc), subject: "回复：你好", message: "好的", threadId };
  await me.rpc.ai.applyChange.mutate({ connectionId, tool: "sendEmail", input });
  const [draft] = await me.list({ folder: "draft" });
  const { original } = await me.rpc.drafts.get.query({ id: draft?.id ?? "" });
  expect(original).toEqual(isQuoted ? { threadId, messageId: id, isForwarded: false } : undefined);
});

test("new mail gets labels, a summary and a reply draft; promotions get none, and with the AI off nothing leaves", async () => {
  const { server, me, setAi, summary, chat } = await start();
  onTestFinished(arrivalWork(server.backend).start());
  // The request for labels is told by the word JSON in its prompt. "invented" is not among the
  // user's labels and must not end up on the mail.
  const asked = setUpModel(([system]) => ({
    content: system?.content.includes("JSON") ? '{"labels":["账单","invented"]}' : "一\n<二>",
  }));
  await setAi({ replyDrafts: true, labels: ["账单", "会议"].map((name) => ({ name, usecase: "" })) });

  const { threadId } = await me.receive({ headers: { "Reply-To": at("desk").address } });
  await me.receive({ headers: { "List-Unsubscribe": "<https://example.com>" } });
  await arrivalWork(server.backend).idle();
  const { labels, messages } = await me.rpc.mail.get.query({ id: threadId });
  expect(labels.filter(({ type }) => type === "user")).toMatchObject([{ name: "账单" }]);
  expect(messages.map(({ isFerrowSuggestion }) => isFerrowSuggestion)).toEqual([false, true]);
  // The draft goes to the Reply-To address. Each line of the model's text becomes a paragraph, and
  // its angle brackets are escaped so that they stay text.
  expect(await me.rpc.drafts.get.query({ id: messages[1]?.id ?? "" })).toMatchObject({
    to: [at("desk").address],
    subject: "Re: 你好",
    content: "<p>一</p><p>&lt;二&gt;</p>",
  });
  expect(await summary(threadId)).toBe("一\n<二>");
  // Labels, summary and draft for the first mail. The promotion has asked for nothing, and the
  // summary just read was already there.
  expect(asked).toHaveLength(3);

  await setAi({ disabled: true });
  onTestFinished(mailWork(server.backend).start());
  expect(await summary((await me.receive()).threadId)).toBeUndefined();
  // Both kinds of work have to be done before the last count, or a late request would go
  // unnoticed.
  await Promise.all([arrivalWork(server.backend).idle(), mailWork(server.backend).idle()]);
  await expect(me.rpc.ai.compose.mutate({ prompt: "写" })).rejects.toThrow("已关闭");
  expect((await chat(["问"])).error).toContain("已关闭");
  expect(asked).toHaveLength(3);
});
