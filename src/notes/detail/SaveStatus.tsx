/*
 * Shows the state of saving, or a standing hint while there is none.
 */
import { classes } from "@/core/ui";
import { useNotes } from "../state/NotesProvider";

export function SaveStatus() {
  const status = useNotes((state) => state.saveStatus);
  // Failure is recognised by the word in the message, so a message without it keeps the faint
  // colour.
  const isTrouble = useNotes((state) => state.conflict !== null || state.saveStatus.includes("失败"));
  return (
    <span
      role="status"
      title={status || "修改后自动保存"}
      className={classes("text-xs", isTrouble ? "text-warning" : "text-faint")}
    >
      {status || "自动保存"}
    </span>
  );
}
