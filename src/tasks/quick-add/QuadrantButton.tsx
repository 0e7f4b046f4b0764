import type { Level } from "common/tasks";
import { Flag } from "lucide-react";
import type { MouseEventHandler } from "react";
import { IconButton } from "@/core/ui";
import { quadrantStyle } from "../rules/quadrants";
import { useTasks, useTasksStore } from "../state/TasksProvider";

const QUADRANT_CYCLE: [importance: Level, urgency: Level][] = [
  ["low", "low"],
  ["high", "high"],
  ["high", "low"],
  ["low", "high"],
];

/** Each press goes on to the next quadrant. */
export function QuadrantButton({ onMouseDown }: { onMouseDown: MouseEventHandler }) {
  const store = useTasksStore();
  const importance = useTasks((state) => state.quickAddImportance);
  const urgency = useTasks((state) => state.quickAddUrgency);
  const { label, color } = quadrantStyle(importance, urgency);
  const place = QUADRANT_CYCLE.findIndex(([first, second]) => first === importance && second === urgency);

  function goOn() {
    const [quickAddImportance, quickAddUrgency] = QUADRANT_CYCLE[(place + 1) % QUADRANT_CYCLE.length] ?? [
      "low",
      "low",
    ];
    store.setState({ quickAddImportance, quickAddUrgency });
  }

  return (
    <IconButton
      label={`切换重要和紧急（当前：${label}）`}
      title={label}
      onMouseDown={onMouseDown}
      onClick={goOn}
    >
      <Flag size={16} strokeWidth={1.75} style={{ color }} fill={place === 0 ? "none" : "currentColor"} />
    </IconButton>
  );
}
