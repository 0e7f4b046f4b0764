/*
 * Exercises mail sorting, rules, automatic replies and the agent's mail tools through a started
 * assistant, with a local mock server standing in for the model. Each test gets its own assistant
 * and calls setUpModel once it wants a model; what comes before that call shows the behaviour
 * without one. The mock server is shared by the tests and reset between them. Mails come in
 * through assistant.receive, and results are read from the mails, the sent messages, the audit
 * events or the last request to the model.
 */
import { LLMock } from "@copilotkit/aimock";
import { DAY_MS } from "common/days";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { itemsOf, openThread } from "../../agent/testing";
import { newestAuditEvents } from "../../core/audit";
import type { ModelMessage } from "../../models";
import { type Assistant, at, startAssistant } from "./testing";

/**
 * Port 0 lets the system pick a free port, so the address has to be read from the provider once it
 * has started.
 */
const provider = new LLMock({ port: 0 });
const ASSESSED = JSON.stringify({ summary: "一句话", category: "work", priority: 2 });
let assistant: Assistant;
let me: Assistant["me"];

beforeAll(async () => void (await provider.start()));
afterAll(() => provider.stop());
beforeEach(async () => {
  provider.reset();
  assistant = await startAssistant();
  me = assistant.me;
});
// Taking the variables back matters as much as closing: otherwise the next test would begin with a
// model.
afterEach(async () => {
  await assistant.close();
  vi.unstubAllEnvs();
});

/**
 * Replaces the earlier answer instead of adding to it, so a test can call this again midway. The
 * predicate accepts every request.
 */
function setUpModel(answer: Parameters<LLMock["on"]>[1]) {
  vi.stubEnv("AI_API_BASE", `${provider.url}/v1`);
  vi.stubEnv("AI_MODEL", "local-model");
  provider.clearFixtures().on({ predicate: () => true }, answer);
}
const REFUSING = { error: { message: "no" }, status: 401 };
/**
 * Sees only the latest request, so it must be read before another call to the model.
 */
const asked = () =>
  provider.getLastRequest()?.body as unknown as { messages: ModelMessage[]; tools?: object[] };
const setSwitches = (switches: object) => me("PUT /mail/ai/config", switches);
const addRule = async (condition_type: string, condition_value: string, action: string, action_value = "") =>
  (await me("POST /mail/rules", { name: "规则", condition_type, condition_value, action, action_value }))
    .body;

describe("the AI", () => {
  test("without a model every text is labelled, and nothing is translated", async () => {
    const email = await assistant.receive({ subject: "项目排期", text: "你好，请在周五前确认。其余再议。" });
    expect(email).toMatchObject({
      ai_summary: "【演示】请在周五前确认。",
      ai_category: "work",
      ai_priority: 4,
    });
    expect((await me(`POST /mail/ai/reply/${email.id}`, { tone: "brief" })).body.draft).toMatch(
      /^【演示】.*项目排期/,
    );
    expect((await me(`POST /mail/ai/translate/${email.id}`)).status).toBe(503);
    expect((await me("GET /mail/ai/config")).body).toEqual({
      configured: false,
      auto_classify: true,
      auto_summarize: true,
      auto_reply_enabled: false,
    });
  });

  test("sorting sends no body and follows the switches; the first fill waits to be asked for", async () => {
    setUpModel({ content: ASSESSED });
    // The attempt to set "configured" must have no effect: the last line of this test still finds
    // it true.
    await setSwitches({ auto_summarize: false, configured: false });
    // The secret word stands behind 200 characters of filler, so it would reach the model only if
    // more than the beginning of the text were sent.
    const email = await assistant.receive({ subject: "主题", text: `${"开头".repeat(100)}机密` });
    expect([email.ai_category, email.ai_summary]).toEqual(["work", undefined]);
    expect(JSON.stringify(asked())).not.toContain("机密");
    expect([asked().tools, asked().messages[0]?.content.includes("安娜")]).toEqual([undefined, false]);
    await setSwitches({ auto_classify: false });
    await assistant.receive({});
    // Two mails have arrived but one request was made: with both switches off, the second is not
    // sorted.
    expect(provider.getRequests()).toHaveLength(1);

    // Asked for by hand, the work is done although both switches are off, and it includes the mail
    // that has a category but no summary. The second call finds nothing left to do.
    expect((await me("POST /mail/ai/process-all")).body).toEqual({ processed: 3 });
    expect((await me("POST /mail/ai/process-all")).body).toEqual({ processed: 0 });
    expect((await me("GET /mail/ai/config")).body.configured).toBe(true);
  });

  test("a failing model is an error, never the script, and the rules run all the same", async () => {
    setUpModel(REFUSING);
    await addRule("subject_contains", "你好", "mark_important");
    const email = await assistant.receive({});
    // Priority 5 comes from the rule, which ran although sorting had failed before it.
    expect([email.ai_priority, email.ai_summary]).toEqual([5, undefined]);
    for (const path of ["process-all", `reply/${email.id}`])
      expect((await me(`POST /mail/ai/${path}`)).status).toBe(502);
    // Newest first. toMatchObject also compares the length of an array, so the refused reply draft
    // must not have left an event of its own.
    expect(newestAuditEvents(assistant.server.backend, 5)).toMatchObject([
      { action: "batch_processed", details: { processed: 0, failed: 2 } },
      { action: "email_process_failed" },
    ]);
  });

  // With "auto", Chinese text goes into English and other text into Chinese. The first row has
  // more Latin letters than Chinese ones because of its link, and the third shares characters with
  // Chinese; neither may mislead the choice.
  test.each([
    ["请看 https://example.com/a/long/path/of/many/words 的 PR 说明", "auto", "英文"],
    ["Dear 张伟, could we talk on Tuesday?", "auto", "简体中文"],
    ["来週の会議資料を確認してください", "auto", "简体中文"],
    ["周五见", "ko", "韩文"],
    ["周五见", "fr", "法文"],
  ])("%s with the target %s is translated into %s", async (text, target_language, language) => {
    const { id } = await assistant.receive({ text });
    setUpModel({ content: "译文" });
    expect((await me(`POST /mail/ai/translate/${id}`, { target_language })).body).toEqual({
      translation: "译文",
    });
    expect(asked().messages).toMatchObject([
      { content: expect.stringContaining(`翻译成${language}`) },
      { content: expect.stringContaining(text) },
    ]);
  });
});

test("rules run in their order, hold over the AI, and rest while switched off", async () => {
  // The condition differs in case from the mail's "Invoice No." and the match lies behind 200
  // characters, so it is found only by ignoring case and reading the body beyond its beginning.
  const classify = await addRule("body_contains", "INVOICE no", "auto_classify", "social");
  // Depends on the rule before it: the category "social" is there to be seen only because rules
  // run in order.
  await addRule("category_is", "social", "mark_important");
  const text = `${"开头".repeat(100)}Invoice No. 7`;
  expect(await assistant.receive({ text })).toMatchObject({ ai_category: "social", ai_priority: 5 });
  // With the first rule off, the category stays "personal", so the second rule no longer matches
  // either and the priority remains 3.
  expect((await me(`PUT /mail/rules/${classify.id}`, { ...classify, is_active: 0 })).body.is_active).toBe(0);
  expect(await assistant.receive({ text })).toMatchObject({ ai_category: "personal", ai_priority: 3 });
  expect(await addRule("category_is", "关键词", "mark_important")).toEqual({ error: "请选择作为条件的分类" });
});

test("a mail that has just arrived when the server stops meets the rules at the next start", async () => {
  await addRule("subject_contains", "急", "mark_important");
  let restarted: Promise<void> | undefined;
  // Restarts the work while the mail is being announced. An arrival is settled only if its job was
  // not aborted, so the interrupted one is left for the next start to pick up. The ??= keeps a
  // further arrival from causing another restart.
  assistant.mail.onArrival(() => {
    restarted ??= assistant.restartWork();
  });
  await assistant.receive({ subject: "急件" });
  await restarted;
  expect((await assistant.list())[0]).toMatchObject({ subject: "急件", ai_priority: 5 });
  // The next start settles an arrival before working on it, so nothing may be left over here.
  expect(assistant.mail.messages.unsettledArrivals()).toEqual([]);
});

describe("an automatic reply", () => {
  test("needs the switch, says what it is, and goes to a sender once a day", async () => {
    await addRule("sender_contains", "安娜", "auto_reply", "休假中");
    // Also matches the mails below, yet its text must not be sent: only the first matching reply
    // rule answers.
    await addRule("subject_contains", "你好", "auto_reply", "第二条");
    await assistant.receive({});
    expect(await assistant.sent()).toEqual([]);
    await setSwitches({ auto_reply_enabled: true });
    await assistant.receive({ messageId: "<asked@x>" });
    // Senders are compared in lower case, so this is the same person within the same day and gets
    // no second reply.
    await assistant.receive({ from: at("ANN", "安娜") });
    expect(await assistant.sent()).toMatchObject([
      {
        to: [at("ann", "安娜")],
        subject: "Re: 你好",
        text: "休假中",
        inReplyTo: "<asked@x>",
        autoSubmitted: "auto-replied",
      },
    ]);
    // A reply counts as recent only while it is less than a day old, so after exactly one day the
    // sender may be answered again.
    assistant.server.passTime(DAY_MS);
    await assistant.receive({});
    expect(await assistant.sent()).toHaveLength(2);
  });

  test("never answers a list, a robot or its own mailbox", async () => {
    await setSwitches({ auto_reply_enabled: true });
    await addRule("subject_contains", "你好", "auto_reply", "休假中");
    // Besides a no-reply address, every alias of the user's own mailbox is tried, since answering
    // oneself could go round in a loop.
    for (const from of [at("no-reply"), ...assistant.mail.mailboxes.aliases(me.userId, assistant.account)])
      await assistant.receive({ from });
    // Each header comes alone on an otherwise ordinary mail, so each must be enough to prevent the
    // reply. The default sender has not been answered in this test, so the daily limit cannot be
    // the cause.
    for (const [name, value] of Object.entries({
      "List-Id": "<a.x>",
      Precedence: "bulk",
      "Auto-Submitted": "auto-replied",
      "Reply-To": at("noreply").address,
    })) {
      await assistant.receive({ headers: { [name]: value } });
    }
    // An ordinary sender is answered, which shows that the silence before was not due to the rule
    // or the switch.
    await assistant.receive({ from: at("human") });
    expect((await assistant.sent()).filter(({ text }) => text === "休假中")).toMatchObject([
      { to: [at("human")] },
    ]);
  });

  test("without a text is written by the model alone, and is dropped when switched off meanwhile", async () => {
    // Sorting is off, so that the reply is the only thing the model is asked for when a mail
    // arrives.
    await setSwitches({ auto_reply_enabled: true, auto_classify: false, auto_summarize: false });
    await addRule("subject_contains", "你好", "auto_reply");
    // Without a model there is no text and nothing is sent. Nor is the sender recorded as
    // answered, so the next mail can still get its reply.
    await assistant.receive({});
    setUpModel({ content: "已收到" });
    await assistant.receive({});
    // Turns the switch off while the model is answering. The permission is checked again once the
    // text is there, and that second check must drop it.
    setUpModel(async () => {
      await setSwitches({ auto_reply_enabled: false });
      return { content: "太晚了" };
    });
    // Another sender is needed, as the default one has already had today's reply.
    await assistant.receive({ from: at("bob") });
    expect(await assistant.sent()).toMatchObject([{ text: "已收到" }]);
  });
});

test("the agent sends only with the grant, and after reading mail asks even with full access", async () => {
  const { id } = await assistant.receive({ messageId: "<asked@x>" });
  const letter = { to: at("ann").address, subject: "Re: 你好", body: "好的", reply_to_id: id };
  const thread = await openThread(assistant.server, me);
  // Each run builds a new queue: the first request is answered with the listing, the second with
  // the sending, and later ones with plain text, which ends the turn.
  function say() {
    const calls = Object.entries({ list_mail_summaries: { search: "安娜" }, send_mail: letter });
    setUpModel(() => {
      const [name, input] = calls.shift() ?? [];
      return name ? { toolCalls: [{ name, arguments: JSON.stringify(input) }] } : { content: "好了" };
    });
    return thread.say("回复安娜", {
      approvalMode: "full_access",
      context: { metadata: { connectorIds: ["connector.mail"] } },
    });
  }
  // Without the grant no confirmation is even offered: the listing works, and the sending call
  // gets a message about the connector as its result.
  expect(itemsOf(await say(), "confirmation")).toEqual([]);
  expect(
    asked()
      .messages.filter(({ role }) => role === "tool")
      .map(({ content }) => content),
  ).toEqual([expect.stringContaining("【演示】正文"), expect.stringContaining("连接器")]);

  await me("PUT /harness/extensions/connector.mail", { enabled: true, scopes: ["mail.send"] });
  // Full access alone would not ask, but the agent has just read mail, whose rows are marked as
  // foreign.
  const waiting = await say();
  for (const shown of [at("me").address, letter.to, letter.body])
    expect(JSON.stringify(itemsOf(waiting, "confirmation"))).toContain(shown);
  // The confirmation must hold the mail back; it leaves only after the decision below.
  expect(await assistant.sent()).toEqual([]);
  await thread.decide(waiting);
  expect(await assistant.sent()).toMatchObject([{ text: "好的", inReplyTo: "<asked@x>" }]);
});
