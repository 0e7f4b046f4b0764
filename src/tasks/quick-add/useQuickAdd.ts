import { useRef, useState } from "react";
import { usePreferences } from "@/core/preferences";
import { useToast } from "@/core/ui";
import { causeOf } from "../state/page";
import type { TasksState } from "../state/state";
import { useTasksStore } from "../state/TasksProvider";
import { readViewOptions } from "../state/view-options";
import { newTask, quickAddTarget } from "./new-task";
import { typedLines } from "./typed-lines";

/** What each addition starts anew. The chosen list stays for the next one. */
const draftOf = (state: TasksState) => ({
  quickAddText: state.quickAddText,
  quickAddDate: state.quickAddDate,
  quickAddDateSet: state.quickAddDateSet,
  quickAddImportance: state.quickAddImportance,
  quickAddUrgency: state.quickAddUrgency,
  quickAddTags: state.quickAddTags,
});

/** Adds what the quick-add form holds. The form is free for the next task at once. */
export function useQuickAdd() {
  const store = useTasksStore();
  const toast = useToast();
  const { getPref } = usePreferences();
  const earlier = useRef(Promise.resolve());
  const [isAdding, setAdding] = useState(false);

  /** Puts back what was not added, above what was typed since. */
  function giveBack(draft: ReturnType<typeof draftOf>, lines: string[]) {
    const typedSince = store.getState().quickAddText;
    const quickAddText = [...lines, typedSince].filter(Boolean).join("\n");
    store.setState(typedSince ? { quickAddText } : { ...draft, quickAddText });
  }

  async function send(
    draft: ReturnType<typeof draftOf>,
    lines: string[],
    tasks: ReturnType<typeof newTask>[],
  ) {
    let kept = false;
    try {
      for (const task of tasks) {
        const { pending_sync } = await store.addTodo(task);
        kept ||= pending_sync === true;
        lines.shift();
      }
    } catch (error) {
      giveBack(draft, lines);
      toast.error(`添加失败：${causeOf(error)}`);
      return;
    }
    if (kept) toast.success("已离线保存，联网后自动同步");
    else toast.success(tasks.length > 1 ? `已添加 ${tasks.length} 个任务` : "任务已添加");
    if (!store.getState().quickAddText) store.setState({ quickAddSheetOpen: false });
    store.refreshTodoData();
  }

  async function add() {
    const state = store.getState();
    const lines = typedLines(state.quickAddText);
    if (lines.length === 0) return;
    if (quickAddTarget(state)?.access_role === "viewer") return toast.error("该共享清单为只读，不能添加任务");
    const defaults = {
      dateToday: getPref("todoDefaultDateToday", "true") !== "false",
      reminder: getPref("todoDefaultReminder", ""),
    };
    const tasks = lines.map((line) => newTask(line, state, defaults));
    if (tasks.some(({ title }) => !title)) return toast.error("添加失败：请写上任务名称");

    const { quickAddImportance, quickAddUrgency } = readViewOptions(getPref, null);
    store.setState({
      quickAddText: "",
      quickAddDate: "",
      quickAddDateSet: false,
      quickAddTags: [],
      quickAddExpanded: false,
      quickAddImportance,
      quickAddUrgency,
    });
    const turn = earlier.current.then(() => send(draftOf(state), lines, tasks));
    earlier.current = turn;
    setAdding(true);
    await turn;
    if (earlier.current === turn) setAdding(false);
  }

  return { add, isAdding };
}

export type QuickAdd = ReturnType<typeof useQuickAdd>;
