/*
 * Runs takeStep against a mock provider on this machine and checks both what the caller gets and
 * what was sent over the wire. Most requests go through ask, which fills in a connection and a
 * step that a test changes only where it matters. The mock answers from fixtures, or from handlers
 * mounted on a path of their own where a test needs raw headers or a raw stream. Two parsers,
 * createAnswer and partThoughts, are also tested directly, without a server. The mock is shared by
 * all tests, and its fixtures and recorded requests are reset before each one.
 */
import { LLMock } from "@copilotkit/aimock";
import type { ChatCompletionChunk } from "openai/resources";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createAnswer, partThoughts } from "./createAnswer";
import type { ModelMessage, Step } from "./model";
import { type Connection, takeStep } from "./provider";

/**
 * Port 0 lets the system pick a free port, so the address is known only once the mock has started.
 * That is why ask builds it anew for each call.
 */
const provider = new LLMock({ port: 0 });
beforeAll(async () => void (await provider.start()));
afterAll(() => provider.stop());
beforeEach(() => void provider.reset());

/**
 * The connection is trusted by default because the mock speaks plain http on this machine, which
 * an untrusted connection may not reach. An undefined deadline leaves takeStep to choose the one
 * that belongs to the purpose.
 */
function ask(step: Partial<Step> = {}, connection: Partial<Connection> = {}, deadlineMs?: number) {
  const api_base = `${provider.url}/v1`;
  return takeStep(
    { api_base, provider_id: "custom", model: "m", key: "", isTrusted: true, ...connection },
    {
      purpose: "agent",
      messages: [{ role: "user", content: "你好" }],
      signal: new AbortController().signal,
      ...step,
    },
    deadlineMs,
  );
}

// Pieces of two signs cut the <think> marks apart, so the parser has to hold text back until it
// knows whether a mark is coming.
test("text comes as it grows, without what the model thought", async () => {
  provider.onMessage(
    "你好",
    { content: "<think>先想想</think>\n你好，世界", reasoning: "推理" },
    { chunkSize: 2 },
  );
  const texts: string[] = [];
  const message = await ask({ onText: (text) => texts.push(text) });
  expect(message).toEqual({ role: "assistant", content: "你好，世界", reasoning_content: "推理" });
  expect(texts.length).toBeGreaterThan(1);
  // Each text shown on the way has to be a beginning of the final one. A single flash of thoughts
  // or of half a mark would stay in this list and fail the test.
  expect(texts.filter((text) => !message.content.startsWith(text))).toEqual([]);
});

// A mark counts only at the beginning, where blank space may precede it: "\n好 <think>" stays as it
// is. Blank space after the closing mark goes, the newline at the end stays, and thoughts that
// never close leave an empty answer.
test.each([
  ["\n好 <think>", "\n好 <think>"],
  [" <think>想\n</think>\n\n好\n", "好\n"],
  ["<think>想，没有想完", ""],
  ["今天".repeat(100_000), "今天".repeat(100_000)],
  [`<think>${"今天".repeat(100_000)}</think>好`, "好"],
])("a text that comes sign by sign, short or long, shows what is for the user, case %#", (sent, shown) => {
  const answer = createAnswer();
  // Iterating a string gives one sign at a time. text() is read after each, as takeStep does, so a
  // parser that went through the whole text every time would do quadratic work on the 200,000
  // signs of the long cases.
  for (const content of sent) {
    answer.add({ choices: [{ delta: { content } }] } as ChatCompletionChunk);
    answer.text();
  }
  expect(answer.message().content).toBe(shown);
});

// Here the opening mark is missing. The closing one ends thoughts only where it stands alone on a
// line with an answer after it, outside a code block, and with no opening mark before it in the
// text. In the last case the question itself contains the marked text, so the answer may be
// quoting it. A row without a third value expects the content back whole.
test.each([
  ["你好", "想了想\n</think>\n\n好", "好"],
  ["你好", "好", "好"],
  ["你好", "结束标记是：\n```\n</think>\n```\n\n它前面是思考。", undefined],
  ["你好", "会这样：\n```\n想了想\n</think>\n\n好\n```\n原因是", undefined],
  ["你好", "最后一行是\n</think>", undefined],
  ["你好", "先写 <think>\n想了想\n</think>\n\n再写回答", undefined],
  ["整理：想了想\n</think>\n\n好", "想了想\n</think>\n\n好", undefined],
])(
  "of thoughts without a beginning nothing is left, and an answer with their marks is whole: case %#",
  (question, content, left = content) => {
    // The earlier answer carries the same mark, yet the first case is still parted: only marks in
    // what the user wrote speak for a quotation.
    const asked: ModelMessage[] = [
      { role: "assistant", content: "想了想\n</think>\n\n之前的回答" },
      { role: "user", content: question },
    ];
    expect(partThoughts({ role: "assistant", content }, asked)[1]).toBe(left);
  },
);

test.each([
  ["without numbers", undefined],
  ["all under one number", 0],
])("calls that come %s stay apart", (_how, index) => {
  const answer = createAnswer();
  // A piece that brings a name begins a new call. The id "another" comes without one and therefore
  // continues the first call, whose arguments join up as "{", " " and "}" to "{ }". Neither the id
  // nor the number alone can be relied on to tell calls apart.
  for (const [id, name, text] of [
    ["a", "first", "{"],
    [undefined, undefined, " "],
    ["another", undefined, "}"],
    ["b", "second", "[]"],
    ["c", "third", ""],
  ]) {
    const tool_calls = [{ index, id, function: { name, arguments: text } }];
    answer.add({ choices: [{ delta: { tool_calls } }] } as ChatCompletionChunk);
  }
  expect(answer.message().tool_calls?.map((call) => call.function)).toEqual([
    { name: "first", arguments: "{ }" },
    { name: "second", arguments: "[]" },
    { name: "third", arguments: "" },
  ]);
});

test("what a model has called goes back in a form that every provider takes", async () => {
  provider.onMessage("你好", { content: "好" });
  // Each row holds the name and arguments as the model wrote them, then as they must be sent.
  // Arguments that are not a JSON object become "{}", which includes the valid JSON "[1]". Each
  // sign outside letters, digits, _ and - becomes an underscore, so the five signs of "查看 待办" give
  // five.
  const calls = [
    ["list_tasks", '{"list": 1}', "list_tasks", '{"list": 1}'],
    ["list_tasks", '{"list": 1', "list_tasks", "{}"],
    ["list_tasks", "[1]", "list_tasks", "{}"],
    ["list_tasks", "", "list_tasks", "{}"],
    ["查看 待办", "{}", "_____", "{}"],
    ["", "{}", "unknown", "{}"],
  ] as const;
  const call = (name: string, text: string, id: number) => ({
    id: `${id}`,
    type: "function" as const,
    function: { name, arguments: text },
  });
  await ask({
    messages: [
      { role: "assistant", content: "", tool_calls: calls.map(([name, text], id) => call(name, text, id)) },
      ...calls.map((_, id) => ({ role: "tool" as const, tool_call_id: `${id}`, content: "{}" })),
      { role: "user", content: "你好" },
    ],
  });
  // The ids are compared too. They must stay as they were, since each tool result points to its
  // call by id.
  expect(provider.getLastRequest()?.body).toMatchObject({
    messages: [
      { tool_calls: calls.map(([, , name, text], id) => call(name, text, id)) },
      ...calls.map(() => ({ role: "tool" })),
      { content: "你好" },
    ],
  });
});

// Each row gives the tokens configured, the most the mock accepts, its refusal, and the different
// amounts asked for in order. A retry takes a quarter but no less than 2000: 32,000 becomes 8000,
// and 8000 becomes 2000. With 1000 there is nothing to lower, so that step fails at once.
test.each([
  [8000, 8000, "", [8000]],
  [8000, 4096, "This model's maximum context length is 8192 tokens.", [8000, 2000]],
  [32_000, 8192, "max_tokens is too large: it supports at most 8192 completion tokens.", [32_000, 8000]],
  [8000, 100, "maximum context length", [8000, 2000]],
  [1000, 100, "maximum context length", [1000]],
])(
  "of %i tokens for an answer, where %i are free, fewer are asked for: %s",
  async (max_tokens, free, message, asked) => {
    provider
      .on({ predicate: (request) => (request.max_tokens ?? 0) > free }, { error: { message }, status: 400 })
      .on({ predicate: () => true }, { content: "好" });
    const answer = ask({}, { max_tokens });
    // The step succeeds exactly when the last amount asked for fits: 4096 free covers 2000, while
    // 100 does not.
    if (free >= (asked.at(-1) ?? 0)) await expect(answer).resolves.toMatchObject({ content: "好" });
    else await expect(answer).rejects.toThrow("一次能读的长度");
    const sent = provider.getRequests().map(({ body }) => (body as { max_tokens?: number }).max_tokens);
    // Only different amounts count, since one amount may go out twice when a refused request is
    // repeated without its optional fields.
    expect([...new Set(sent)]).toEqual(asked);
  },
);

test("a refused request is sent once more without its optional fields, and a busy provider asked again", async () => {
  provider.onMessage("你好", { content: "好" });
  const thinking = { enabled: true, effort: "high" as const };
  // A 400 makes the second request drop thinking and temperature together. A 503 says nothing
  // against the request, so it is repeated unchanged after the pause.
  for (const [status, isKept] of [
    [400, false],
    [503, true],
  ] as const) {
    provider.nextRequestError(status);
    await ask({ thinking }, { provider_id: "deepseek", temperature: 0.7 });
    // The requests of both rounds stay on record, so the last two are those of this round.
    const [first, second] = provider
      .getRequests()
      .slice(-2)
      .map(({ body }) => body);
    expect(first).toMatchObject({
      thinking: { type: "enabled" },
      reasoning_effort: "high",
      temperature: 0.7,
    });
    expect(["thinking", "temperature"].map((field) => field in (second ?? {}))).toEqual([isKept, isKept]);
  }
});

const CALL = { id: "1", type: "function" as const, function: { name: "list_tasks", arguments: "{}" } };
const SIGNATURE = { extra_content: { google: { thought_signature: "c2ln" } } };

/** Begun with a model that thinks and signs its calls, and gone on with without thoughts. */
const conversation = (thoughts?: string, laterThoughts?: string, signature = {}): ModelMessage[] => [
  { role: "user", content: "今天是周一" },
  { role: "user", content: "有什么待办" },
  {
    role: "assistant",
    content: "",
    tool_calls: [{ ...CALL, ...signature }],
    reasoning_content: thoughts,
  },
  { role: "tool", tool_call_id: "1", content: "{}" },
  { role: "assistant", content: "查到了", reasoning_content: laterThoughts },
  { role: "user", content: "你好" },
];

interface Asked {
  messages: { role: string; reasoning_content?: string }[];
  [field: string]: unknown;
}
/**
 * A rule of an imagined provider: a request for which isMeant holds is refused with this status
 * and these words. The words matter, because takeStep chooses what to change by matching them.
 */
type Refusal = [status: number, words: string, isMeant: (asked: Asked) => boolean];

/**
 * Goes by the number of requests on record and not by their content, so it stops holding without
 * any change to the request.
 */
const BUSY: Refusal = [503, "busy", () => provider.getRequests().length === 1];
/**
 * An empty string counts as missing here. That is why the expected conversation has a single space
 * where an answer had no thoughts.
 */
const THOUGHTS_MISSING: Refusal = [
  400,
  "The reasoning_content in the thinking mode must be passed back to the API.",
  ({ messages }) =>
    messages.some(({ role, reasoning_content }) => role === "assistant" && !reasoning_content),
];
const THOUGHTS_UNKNOWN: Refusal = [
  422,
  "property 'reasoning_content' is unsupported",
  ({ messages }) => messages.some((message) => "reasoning_content" in message),
];
const SIGNATURE_UNKNOWN: Refusal = [
  400,
  "property 'extra_content' is unsupported",
  ({ messages }) => JSON.stringify(messages).includes("extra_content"),
];
/**
 * A request without the field is refused as well, so leaving it out does not help: "none" has to
 * be sent.
 */
const NO_THINKING_WITH_TOOLS: Refusal = [
  400,
  "Function tools with reasoning_effort are not supported. Please set reasoning_effort to 'none'.",
  ({ reasoning_effort }) => reasoning_effort !== "none",
];
const NEW_NAME: Refusal = [
  400,
  "'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
  (asked) => "max_tokens" in asked,
];
const ONE_TEMPERATURE: Refusal = [
  400,
  "invalid temperature: only 1 is allowed for this model",
  (asked) => "temperature" in asked,
];
/**
 * The pattern finds id and tool_call_id alike, so a call and its result must both get an id of
 * exactly nine word characters.
 */
const SHORT_IDS: Refusal = [
  400,
  "Tool call IDs should be alphanumeric strings with length 9!",
  ({ messages }) => /id":"(?!\w{9}")/.test(JSON.stringify(messages)),
];
/**
 * Refuses any tool message and two messages in a row from one side. The first message has none
 * before it and so passes. The status is 500, which counts as a refusal only for a local provider
 * and only when the words are known.
 */
const TURNS: Refusal = [
  500,
  "Conversation roles must alternate user/assistant/user/assistant/...",
  ({ messages }) => messages.some(({ role }, place) => role === "tool" || role === messages[place - 1]?.role),
];
/**
 * A 502 is first taken for a busy provider. The request goes out again after 500 ms, and only when
 * that pause is used up does a local connection drop its optional fields, which makes three
 * requests in all.
 */
const RELAYED: Refusal = [502, "Upstream request failed", (asked) => "reasoning_effort" in asked];
/**
 * Names nothing to change, so the optional fields are dropped as a whole.
 */
const WITHOUT_REASON: Refusal = [
  400,
  "invalid request",
  (asked) => "thinking" in asked || "temperature" in asked,
];

// The last column lists the fields in which the final request differs from the first; undefined
// stands for a field that is gone. Rows with several rules check that changes add up. With new
// names and rules, for example, reasoning_effort stays "none" even after the optional fields have
// been dropped, because learned changes are laid over them.
test.each<[what: string, provider_id: string, isThinking: boolean, Refusal[], changed: object]>([
  ["takes everything", "deepseek", true, [], {}],
  [
    "wants thoughts with each answer",
    "deepseek",
    true,
    [THOUGHTS_MISSING, BUSY],
    { messages: conversation("先查", " ", SIGNATURE) },
  ],
  [
    "knows neither thoughts nor signatures",
    "custom",
    false,
    [THOUGHTS_UNKNOWN, SIGNATURE_UNKNOWN],
    { messages: conversation() },
  ],
  ["has one temperature", "moonshot", false, [ONE_TEMPERATURE], { temperature: undefined }],
  [
    "wants short ids",
    "local",
    true,
    [SHORT_IDS],
    {
      messages: JSON.parse(
        JSON.stringify(conversation("先查", undefined, SIGNATURE)).replaceAll('"1"', '"6b86b273f"'),
      ),
    },
  ],
  [
    "wants the sides to take turns, and knows no calls",
    "local",
    true,
    [TURNS],
    {
      messages: [
        { role: "user", content: "今天是周一\n\n有什么待办\n\n工具结果：{}" },
        { role: "assistant", content: "查到了" },
        { role: "user", content: "你好" },
      ],
    },
  ],
  ["is still loading", "local", false, [BUSY], {}],
  [
    "lies behind a relay and cannot be told not to think",
    "local",
    false,
    [RELAYED],
    { reasoning_effort: undefined, temperature: undefined },
  ],
  ["thinks only without tools", "openai", false, [NO_THINKING_WITH_TOOLS], { reasoning_effort: "none" }],
  [
    "has new names and rules",
    "custom",
    true,
    [NEW_NAME, NO_THINKING_WITH_TOOLS, WITHOUT_REASON],
    {
      max_tokens: undefined,
      max_completion_tokens: 8000,
      reasoning_effort: "none",
      temperature: undefined,
    },
  ],
  [
    "does not say at first what is wrong",
    "deepseek",
    true,
    [WITHOUT_REASON, THOUGHTS_MISSING],
    {
      messages: conversation("先查", " ", SIGNATURE),
      thinking: undefined,
      reasoning_effort: undefined,
      temperature: undefined,
    },
  ],
])(
  "a provider that %s gets what it takes, and all else as it was",
  async (_what, provider_id, enabled, refusals, changed) => {
    provider.on({ predicate: () => true }, (request) => {
      // The first rule that holds gives the answer, so a provider reports one fault at a time and
      // the order within a row matters.
      const [status, message] = refusals.find(([, , isMeant]) => isMeant(request as unknown as Asked)) ?? [];
      return message ? { error: { message }, status } : { content: "好" };
    });
    const messages = conversation("先查", undefined, SIGNATURE);
    const tools = [{ name: "list_tasks", description: "", parameters: {} }];
    const answer = ask(
      { messages, tools, thinking: { enabled, effort: "high" } },
      { provider_id, temperature: 0.7, max_tokens: 8000 },
    );
    await expect(answer).resolves.toMatchObject({ content: "好" });
    const sent = provider.getRequests().map(({ body }) => body);
    // The first request carries thoughts and signature untouched. Nothing is held back before a
    // provider has refused it.
    expect(sent[0]?.messages).toEqual(messages);
    expect(sent.at(-1)).toEqual({ ...sent[0], ...changed });
    if (refusals.length === 0) expect(sent).toHaveLength(1);
  },
);

test("a provider that names a time is asked again after that, unless it is too long for who waits", async () => {
  const begin = performance.now();
  // One second is longer than the usual pause of 500 ms and is waited for. 3600 seconds exceed the
  // limit of ten seconds, so the step fails at once instead of waiting.
  for (const seconds of ["1", "3600"]) {
    const answers = [429, 200];
    provider.mount(`/busy-${seconds}`, {
      async handleRequest(_request, response) {
        const status = answers.shift() ?? 500;
        // STREAM and DONE are declared further down. That works because this handler runs only
        // after the whole module has been loaded.
        response.writeHead(status, { ...(status === 429 && { "Retry-After": seconds }), ...STREAM });
        // Some say no more than a bare text.
        response.end(status === 429 ? '"busy"' : DONE);
        return true;
      },
    });
    const answer = ask({}, { api_base: `${provider.url}/busy-${seconds}` });
    if (seconds === "1") await expect(answer).resolves.toMatchObject({ content: "好" });
    else await expect(answer).rejects.toThrow("过于频繁");
  }
  // Ten milliseconds of slack, as a timer and this clock need not agree exactly.
  expect(performance.now() - begin).toBeGreaterThanOrEqual(990);
});

test("an answer that ran out of tokens passes only where half a text will do, and half a call nowhere", async () => {
  const onCut = vi.fn();
  provider.onMessage("你好", { content: "半句", finishReason: "length" });
  // Without onCut a cut answer is an error; with it the half text is returned and the caller is
  // told once.
  await expect(ask()).rejects.toThrow("长度上限");
  await expect(ask({ onCut })).resolves.toMatchObject({ content: "半句" });
  expect(onCut).toHaveBeenCalledOnce();

  const call = { name: "create_note", arguments: '{"content":"半' };
  // The earlier fixture answers to the same words, so it has to go before this one can be reached.
  provider.clearFixtures().onMessage("你好", { toolCalls: [call], finishReason: "length" });
  await expect(ask({ onCut })).rejects.toThrow("长度上限");
});

// Only known words for a break or a refusal are errors. An unknown one such as eos_token passes as
// a good end.
test.each([
  ["stop", "半句"],
  ["eos_token", "半句"],
  ["insufficient_system_resource", "中途断开"],
  ["network_error", "中途断开"],
  ["aborted", "中途断开"],
  ["abort", "中途断开"],
  ["error", "中途断开"],
  ["sensitive", "内容审核"],
])("an answer that ended by the word %s gives: %s", async (finishReason, outcome) => {
  provider.onMessage("你好", { content: "半句", finishReason });
  // A failure is caught and returned as a value, so either content or message is there to compare.
  const { content, message } = await ask().catch((error) => error);
  expect(content ?? message).toContain(outcome);
});

test("a stream that falls silent ends at the deadline", async () => {
  provider.onMessage("你好", { content: "很慢的回答" }, { latency: 2000 });
  // The mock's delay of 2000 ms is far beyond the 200 ms allowed here. Without this argument the
  // agent's own deadline of five minutes would apply.
  await expect(ask({}, {}, 200)).rejects.toMatchObject({
    status: 502,
    message: expect.stringContaining("太慢"),
  });
});

/**
 * A whole answer in one event: the finish reason marks it as complete. BEGINNING lacks one and so
 * counts as broken off if nothing follows.
 */
const DONE = 'data: {"choices":[{"delta":{"content":"好"},"finish_reason":"stop"}]}\n\n';
const STREAM = { "Content-Type": "text/event-stream" };
const FLAT = '{"object":"error","message":"context length"}';
const BEGINNING = 'data: {"choices":[{"delta":{"content":"半"}}]}\n\n';
const IN_STREAM = 'data: {"error":{"message":"Conversation roles must alternate"}}\n\n';

// The last column counts the requests. A second one is made only for a local provider, with known
// words, and before any piece has arrived; after half an answer a retry would begin the text anew
// for a caller who has already been shown some of it.
test.each([
  ["that names what to change", "local", IN_STREAM, "好", 2],
  ["that names nothing known", "local", IN_STREAM.replace("alternate", "rhyme"), "rhyme", 1],
  ["behind half an answer", "local", BEGINNING + IN_STREAM, "alternate", 1],
  ["of a public provider", "custom", IN_STREAM, "alternate", 1],
])("a refusal inside the stream, %s", async (what, provider_id, first, outcome, requests) => {
  const path = `/${what.replaceAll(" ", "-")}`;
  const answers = [first, DONE];
  provider.mount(path, {
    handleRequest: async (_request, response) =>
      Boolean(response.writeHead(200, STREAM).end(answers.shift())),
  });
  const answer = await ask({}, { api_base: provider.url + path, provider_id }).catch((error) => error);
  expect(answer.content ?? answer.providerWords).toContain(outcome);
  // Each request takes one answer from the list, so what is left over tells how many were made.
  expect(answers).toHaveLength(2 - requests);
});

// The last two columns are parts of our own message and of the provider's words kept beside it. In
// the first row the key comes back inside those words and must be replaced by "…".
test.each([
  ["a key that is quoted back", 401, {}, '{"error":{"message":"bad key sk-secret"}}', "API Key", "bad key …"],
  ["a key that is refused in a bare text", 401, {}, '"Invalid token"', "API Key", "Invalid token"],
  ["a redirect", 301, { Location: "/v1/chat/completions" }, "", "跳转", "301"],
  ["a refusal inside the stream", 200, STREAM, 'data: {"error":{"message":"unpaid"}}\n\n', "错误", "unpaid"],
  ["a forbidden text", 400, {}, '{"error":{"message":"inappropriate content"}}', "内容审核", "inappropriate"],
  ["too long a text", 400, {}, '{"error":{"message":"input length is [1, 9]"}}', "一次能读", "[1, 9]"],
  ["a long text, told flat", 400, {}, FLAT, "一次能读", "context"],
  ["a long text, told as a list", 400, {}, '[{"error":{"message":"token limit"}}]', "一次能读", "token"],
  ["a long text, told in the stream", 200, STREAM, `data: ${FLAT}\n\n`, "一次能读", "context"],
  ["a prompt over the limit", 400, {}, '"Prompt exceeds max length"', "一次能读", "Prompt"],
  ["a long talk", 400, {}, '"Total tokens of image and text exceed max message tokens"', "一次能读", "Total"],
  ["a prompt", 400, {}, '"length of prompt_tokens (9) must be less than max_seq_len (8)"', "一次能读", "9"],
  ["another refusal, told flat", 400, {}, '{"object":"error","message":"no such model"}', "拒绝", "no such"],
  ["a stream that ends without a reason", 200, STREAM, `${BEGINNING}data: [DONE]\n\n`, "中途断开", ""],
  ["a web page", 200, { "Content-Type": "text/html" }, "<html>Sign in</html>", "不是模型的回答", ""],
])("%s is named for what it is", async (what, status, headers, body, ours, theirs) => {
  const path = `/${what.replaceAll(" ", "-")}`;
  provider.mount(path, {
    handleRequest: async (_request, response) => Boolean(response.writeHead(status, headers).end(body)),
  });
  // The status is 502 whatever the provider sent, so its 401 cannot be mistaken for one of this
  // server's own.
  await expect(ask({}, { api_base: provider.url + path, key: "sk-secret" })).rejects.toMatchObject({
    status: 502,
    message: expect.stringContaining(ours),
    providerWords: expect.stringContaining(theirs),
  });
});

// The same address works in the other tests, where the connection is trusted. The empty record
// shows that the refusal comes before anything is sent.
test("an entered address never reaches this machine", async () => {
  await expect(ask({}, { isTrusted: false })).rejects.toThrow("内网");
  expect(provider.getRequests()).toEqual([]);
});
