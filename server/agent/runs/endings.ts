import type { AgentRunItem } from "common/agent";
import type { Backend } from "../../core/backend";
import { failureText } from "../../core/disk-full";
import { Refusal } from "../../core/http";
import { createResources } from "../resources";
import type { Journal } from "./journal";
import type { ToolResult } from "./results";

export const UNKNOWN_OUTCOME = "这一步已经开始但被中断，结果未知。";

/** What the user may read of an error. */
export function reasonOf(error: unknown): string {
  if (error instanceof Refusal) return error.message;
  console.error(error);
  return failureText(error);
}

/** All that the agent has written in a run. */
export const textOf = (items: AgentRunItem[]) =>
  items.flatMap((item) => (item.type === "agent_message" && item.content) || []).join("\n\n");

/** The three ways in which a run ends. */
export function createEndings(backend: Backend, journal: Journal) {
  const { data, clock } = backend;
  const now = () => clock.now().toISOString();

  /** Providers refuse a conversation in which a call has no result. */
  function closeWhatIsOpen(status: "failed" | "cancelled") {
    const { items } = journal.run().shown;
    const wasBegun = items.some((item) => item.type === "action" && item.status === "running");
    for (const [place, { id }] of journal.openCalls().entries()) {
      const result: ToolResult = {
        error: wasBegun && place === 0 ? UNKNOWN_OUTCOME : "回复已中断，这一步没有执行。",
      };
      journal.say({ role: "tool", tool_call_id: id, content: JSON.stringify(result) });
    }
    for (const item of items) {
      if (item.type === "action" && item.status === "running") {
        const activity = item.activity && { ...item.activity, output: UNKNOWN_OUTCOME };
        journal.emit({ type: "item.completed", item: { ...item, status, activity } });
      } else if (item.type === "confirmation" && !item.decision) {
        journal.emit({
          type: "item.completed",
          item: { ...item, decision: "cancelled", status: "cancelled" },
        });
      }
    }
    journal.update({ question: null });
  }

  return {
    complete: (isCut = false) =>
      data.transaction(() => {
        const { shown, sources } = journal.run();
        const { show } = createResources(backend);
        const resources = sources.map((link) => show(journal.user, link));
        const result = {
          summary: textOf(shown.items),
          status: "success" as const,
          resources,
          ...(isCut && { isCut }),
        };
        journal.emit({
          type: "item.completed",
          item: { type: "result", id: journal.newItemId(), result, createdAt: now() },
        });
        journal.emit({ type: "run.completed", completedAt: now() });
      }),
    fail: (message: string) =>
      data.transaction(() => {
        closeWhatIsOpen("failed");
        journal.emit({ type: "item.completed", item: { type: "error", id: journal.newItemId(), message } });
        journal.emit({ type: "run.failed", completedAt: now() });
      }),
    cancel: () =>
      data.transaction(() => {
        closeWhatIsOpen("cancelled");
        journal.emit({ type: "run.cancelled", completedAt: now() });
      }),
  };
}
