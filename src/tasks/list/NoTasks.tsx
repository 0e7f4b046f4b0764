/*
 * Fills the place of an empty task list with a title chosen by the smart view, and places
 * FirstTask below it, which shows its example only once loading is done and there are no tasks
 * whatever.
 */
import { PartyPopper } from "lucide-react";
import { EmptyState } from "@/core/ui";
import type { TodoSmartView } from "../rules/smart-views";
import { useTasks } from "../state/TasksProvider";
import { FirstTask } from "./FirstTask";

/**
 * Views left out here fall back to the general title in NoTasks.
 */
const TEXTS: Partial<Record<TodoSmartView, string>> = {
  today: "今天没有待办，享受时光！",
  tomorrow: "明天没有待办",
  week: "未来7天没有待办",
  assigned: "目前没有分配给你的任务",
  overdue: "没有逾期任务，太棒了！",
  completed: "还没有已完成任务",
};

export function NoTasks() {
  const view = useTasks((state) => state.smartView);
  return (
    <EmptyState
      icon={
        <>
          <PartyPopper size={28} strokeWidth={1.5} aria-hidden="true" />
          <span className="sr-only">🎉</span>
        </>
      }
      title={TEXTS[view] ?? "暂无待办任务"}
    >
      <FirstTask />
    </EmptyState>
  );
}
