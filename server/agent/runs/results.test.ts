import { expect, test } from "vitest";
import { resultOf } from "./results";

const rows = (count: number, title: string) => Array.from({ length: count }, (_, id) => ({ id, title }));

test.each([
  ["few rows", { rows: rows(50, "短") }, false],
  ["too many rows", { rows: rows(51, "短") }, true],
  ["long rows", { rows: rows(50, "长".repeat(10_000)) }, true],
  ["a text that grows in JSON", { text: "\u0001".repeat(7000) }, true],
])("a result stays within bounds and says when it is cut: %s", (_what, outcome, isCut) => {
  const result = resultOf({ summary: "找到了", ...outcome });
  expect(JSON.stringify(result).length).toBeLessThanOrEqual(8000);
  expect(result.rows?.length ?? result.text?.length).toBeGreaterThan(20);
  expect(Boolean(result.cut)).toBe(isCut);
});

test("a cut text says how long it is, so that a model reads on from the right place", () => {
  const { text, cut } = resultOf({ summary: "", text: "长文".repeat(6000) });
  expect(cut).toContain(`${text?.length} 字`);
});
