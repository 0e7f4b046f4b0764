/*
 * Checks which rows carry a tick by drawing each item to static markup and searching that for the
 * class of the tick icon. Only the completed action has one; the cancelled action and both decided
 * confirmations, even one with the status "completed", have none.
 */
import type { AgentRunItem } from "common/agent";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { ActivityItem } from "./ActivityItem";

const question = {
  type: "confirmation",
  id: "1",
  confirmationId: "1",
  title: "删除待办",
  risk: "write",
} as const;

test.each<[string, boolean, AgentRunItem]>([
  ["done", true, { type: "action", id: "1", label: "删除待办", status: "completed" }],
  ["stopped on its way", false, { type: "action", id: "1", label: "删除待办", status: "cancelled" }],
  ["refused", false, { ...question, decision: "cancelled", status: "cancelled" }],
  [
    "agreed to and cut off before it began",
    false,
    { ...question, decision: "confirmed", status: "completed" },
  ],
])("a step that was %s has a tick: %s", (_what, hasTick, item) =>
  expect(renderToStaticMarkup(<ActivityItem item={item} />).includes("lucide-check")).toBe(hasTick),
);
