/*
 * Shows the description of a task from Feishu as an excerpt of two lines and, after a press, in
 * full in a sheet. The text comes from the page's record and not from the draft, so typing in the
 * panel does not change it. For other tasks nothing is rendered.
 */
import { useState } from "react";
import { Chip, MobileSheet } from "@/core/ui";
import { isFromFeishu } from "../draft/todo-form";
import { useOpenTask } from "../panel/OpenTaskContext";

/** What the other side wrote about a task that comes from Feishu. */
export function OutsideSource() {
  const { todo } = useOpenTask();
  const [isOpen, setOpen] = useState(false);
  if (!isFromFeishu(todo)) return null;
  // Trimming only tests for a blank text. What is shown keeps its own spaces and line breaks,
  // which `whitespace-pre-wrap` preserves.
  const text = todo.description?.trim() ? todo.description : "该外部任务暂无详情。";
  return (
    <section aria-label="外部来源">
      <button
        type="button"
        onClick={() => setOpen(true)}
        className="group block w-full rounded-lg bg-panel px-3 py-2.5 text-left transition-colors hover:bg-hover active:bg-pressed"
      >
        <span className="flex items-center gap-2 text-sm">
          外部来源
          <Chip tone="accent">飞书同步</Chip>
          <span className="ml-auto text-accent text-xs group-hover:underline">查看全部</span>
        </span>
        <span className="mt-1 line-clamp-2 whitespace-pre-wrap text-muted text-sm">{text}</span>
      </button>
      {isOpen && (
        <MobileSheet title="外部来源 · 飞书同步" desktopDialog bottomSheet onClose={() => setOpen(false)}>
          <p className="wrap-anywhere max-h-[60vh] overflow-y-auto whitespace-pre-wrap">{text}</p>
        </MobileSheet>
      )}
    </section>
  );
}
