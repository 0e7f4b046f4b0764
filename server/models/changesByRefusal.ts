import type { AssistantMessage, ModelMessage } from "./model";

interface Request {
  messages: ModelMessage[];
  max_tokens?: number;
}

const inAnswers = (messages: ModelMessage[], change: (answer: AssistantMessage) => AssistantMessage) => ({
  messages: messages.map((message) => (message.role === "assistant" ? change(message) : message)),
});

/**
 * What a provider wants otherwise, by what its refusal names. What one of them demands another refuses, so nothing of this
 * is sent unasked. Each row is good for one try: of two for the same name, the second is for when the first has not helped.
 */
export const changesByRefusal: [names: RegExp, change: (request: Request) => object][] = [
  [
    /reasoning_content/,
    ({ messages }) =>
      inAnswers(messages, (answer) => ({
        ...answer,
        // An empty one counts as missing.
        reasoning_content: answer.reasoning_content || " ",
      })),
  ],
  [
    /reasoning_content/,
    ({ messages }) => inAnswers(messages, ({ reasoning_content: _, ...answer }) => answer),
  ],
  [
    /extra_content/,
    ({ messages }) =>
      inAnswers(messages, (answer) => ({
        ...answer,
        tool_calls: answer.tool_calls?.map(({ extra_content: _, ...call }) => call),
      })),
  ],
  [/reasoning_effort to .?none/, () => ({ reasoning_effort: "none" })],
  [
    /max_completion_tokens\W+instead/,
    ({ max_tokens }) => ({ max_tokens: undefined, max_completion_tokens: max_tokens }),
  ],
  [/temperature/i, () => ({ temperature: undefined })],
];
