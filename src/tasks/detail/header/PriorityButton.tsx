/*
 * A header button whose flag shows the priority worked out from the draft's form and whose press
 * writes the next one into the same draft. Since both go through the draft, a change of importance
 * or urgency made elsewhere also repaints the flag.
 */
import { Flag } from "lucide-react";
import { IconButton } from "@/core/ui";
import { PRIORITY_STYLES } from "../../rules/quadrants";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { formPriority, nextPriority } from "./priorities";

/** Each press takes the priority one step up, and from the highest back to none. */
export function PriorityButton() {
  const { task, isReadOnly } = useOpenTask();
  const priority = useDraft(({ form }) => formPriority(form));
  const { label, color } = PRIORITY_STYLES[priority];
  return (
    <IconButton
      label="切换优先级"
      title={`切换优先级（当前：${label}）`}
      disabled={isReadOnly}
      onClick={() => task.draft.edit(nextPriority(task.draft.getState().form))}
    >
      <Flag size={16} style={{ color }} fill={priority === "none" ? "none" : "currentColor"} />
    </IconButton>
  );
}
