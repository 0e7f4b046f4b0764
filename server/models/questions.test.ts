import { expect, test } from "vitest";
import { z } from "zod";
import type { Provider } from "./gateway";
import { askJson } from "./questions";

const card = z.object({ title: z.string() });

test.each([
  { answers: ['好的：\n```json\n{"title":"甲"}\n```'], outcome: { title: "甲" } },
  { answers: ['{"title":1}', '{"title":"乙"}'], outcome: { title: "乙" } },
  { answers: ["我不明白", '{"title":'], outcome: "模型的回答格式不正确，请重试" },
])("checked JSON from $answers", async ({ answers, outcome }) => {
  const left = [...answers];
  const step = async () => ({ role: "assistant" as const, content: left.shift() ?? '{"title":"多余"}' });
  const provider: Provider = { ready: true, model: "m", systemPrompt: "", step };
  const signal = new AbortController().signal;
  const asked = askJson(provider, card, { purpose: "knowledge", instruction: "提炼", text: "正文", signal });
  expect(await asked.catch((error) => error.message)).toEqual(outcome);
  expect(left).toEqual([]);
});
