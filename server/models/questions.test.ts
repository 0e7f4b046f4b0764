import { expect, test } from "vitest";
import { z } from "zod";
import type { Provider } from "./gateway";
import { askJson, askText } from "./questions";

const card = z.object({ title: z.string() });

const signal = new AbortController().signal;

test.each([
  ["正文", "```markdown\n# 题\n```js\nx\n```\n尾\n```", "# 题\n```js\nx\n```\n尾"],
  ["正文", "```\n一段\n```", "一段"],
  ["正文", "```\n甲\n```\n说明\n```\n乙\n```", "```\n甲\n```\n说明\n```\n乙\n```"],
  ["```\n代码\n```", "```\n代码\n```", "```\n代码\n```"],
])("a text loses only a fence around the whole of it, case %#", async (text, content, expected) => {
  const step = async () => ({ role: "assistant" as const, content });
  const provider: Provider = { ready: true, model: "m", systemPrompt: "", step };
  const question = { purpose: "rewrite", instruction: "整理", text, signal } as const;
  expect(await askText(provider, question)).toBe(expected);
});

test.each([
  { answers: ['好的：\n```json\n{"title":"甲"}\n```'], outcome: { title: "甲" } },
  { answers: ['如资料[1]所示：{"title":"甲"}（见[2]）'], outcome: { title: "甲" } },
  { answers: ['{"title":1}', '{"title":"乙"}'], outcome: { title: "乙" } },
  { answers: ["我不明白", '{"title":'], outcome: "模型的回答格式不正确，请重试" },
])("checked JSON from $answers", async ({ answers, outcome }) => {
  const left = [...answers];
  const step = async () => ({ role: "assistant" as const, content: left.shift() ?? '{"title":"多余"}' });
  const provider: Provider = { ready: true, model: "m", systemPrompt: "", step };
  const asked = askJson(provider, card, { purpose: "knowledge", instruction: "提炼", text: "正文", signal });
  expect(await asked.catch((error) => error.message)).toEqual(outcome);
  expect(left).toEqual([]);
});
