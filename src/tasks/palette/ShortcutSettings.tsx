/*
 * Lists the actions with their keys and lets the user change one or restore the defaults. A click
 * only puts the action into the store's recordingShortcut; the window's early key handler takes
 * the next key, checks it, saves it and ends the recording. The new key then appears here through
 * the store.
 */
import { usePreferences } from "@/core/preferences";
import { Button, classes, useToast } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import {
  formatKeyCombo,
  TODO_SHORTCUT_ACTIONS,
  TODO_SHORTCUT_DEFAULTS,
  TODO_SHORTCUT_LABELS,
} from "./shortcuts";

/** Each action with its key. A press on the key waits for another one. */
export function ShortcutSettings() {
  const store = useTasksStore();
  const toast = useToast();
  const { setPref } = usePreferences();
  const shortcuts = useTasks((state) => state.shortcuts);
  const recording = useTasks((state) => state.recordingShortcut);

  function restore() {
    // The recording ends in the same step, or the next key pressed would change one of the keys
    // just restored.
    store.setState({ shortcuts: TODO_SHORTCUT_DEFAULTS, recordingShortcut: null });
    // The store makes the keys work at once; the preference is what PageKeys reads them from
    // later.
    setPref("todoKeyboardShortcuts", JSON.stringify(TODO_SHORTCUT_DEFAULTS));
    toast.success("已恢复默认快捷键");
  }

  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-1.5">
      <h2 className="px-2.5 pt-2 pb-2 font-semibold">设置快捷键</h2>
      {TODO_SHORTCUT_ACTIONS.map((action) => {
        // The store holds a single action, so a click on another row moves the recording there.
        const isRecording = recording === action;
        const label = TODO_SHORTCUT_LABELS[action];
        // This text also goes into the button's aria-label, so the waiting state can be read out
        // as well as seen.
        const keys = isRecording ? "请按新快捷键…" : formatKeyCombo(shortcuts[action]);
        return (
          <div key={action} className="flex h-10 items-center justify-between px-2.5 max-md:h-12">
            {label}
            <button
              type="button"
              aria-label={`${label}：${keys}`}
              className={classes(
                "h-7 min-w-28 rounded-md border px-2.5 text-sm transition-colors max-md:h-11",
                isRecording
                  ? "border-accent bg-accent-soft text-accent"
                  : "border-line-strong text-muted hover:border-faint hover:text-ink",
              )}
              onClick={() => store.setState({ recordingShortcut: action })}
            >
              {keys}
            </button>
          </div>
        );
      })}
      <Button kind="quiet" size="sm" className="my-1 ml-0.5" onClick={restore}>
        恢复默认快捷键
      </Button>
    </div>
  );
}
