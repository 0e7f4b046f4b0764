import type { Todo } from "common/tasks";
import { useEffect, useState } from "react";
import { usePreferences } from "@/core/preferences";
import { guardLeaving, guardUnload } from "@/core/saving";
import { useToast } from "@/core/ui";
import { causeOf } from "../state/page";
import type { TasksState } from "../state/state";
import { useTasksStore } from "../state/TasksProvider";
import { readViewOptions } from "../state/view-options";
import { keptText } from "./kept-text";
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

/** An input method leaves its half-written word behind when the text changes under it. */
function createWord() {
  let ended: Promise<void> | undefined;
  let end = () => {};
  return {
    begin() {
      ended = new Promise((resolve) => {
        end = resolve;
      });
    },
    /** Some browsers report the finished word as typed only after this. */
    end: () => void setTimeout(end),
    ended: () => ended,
  };
}

/** Adds what the quick-add form holds. The form is free for the next task at once. */
export function useQuickAdd() {
  const store = useTasksStore();
  const toast = useToast();
  const { getPref } = usePreferences();
  const [underWay, setUnderWay] = useState(0);
  const [word] = useState(createWord);

  const [kept] = useState(() => keptText(store.getState().userId));

  // Without room in the storage the text would go with the page.
  useEffect(() => {
    const isAtRisk = () => store.getState().quickAddText !== kept.read();
    const mayLeave = () => !isAtRisk() || window.confirm("输入的任务尚未保存，确定放弃并离开吗？");
    const stops = [guardUnload(isAtRisk), guardLeaving("/todos", mayLeave)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [store, kept]);

  /** Puts back what was not added, above what was typed since, be it on a later visit. */
  function giveBack(draft: ReturnType<typeof draftOf>, lines: string[]) {
    const typedSince = kept.read() || store.getState().quickAddText;
    const quickAddText = [...lines, typedSince].filter(Boolean).join("\n");
    store.setState(typedSince ? { quickAddText } : { ...draft, quickAddText });
  }

  async function send(draft: ReturnType<typeof draftOf>, typed: { line: string; task: Partial<Todo> }[]) {
    // Each new task goes on top: with the last line first, a pasted list stands in its order.
    const answers = typed.toReversed().map(({ task }) => store.addTodo(task));
    const ends = await Promise.allSettled(answers.reverse());
    const refusal = ends.find((end) => end.status === "rejected");
    if (refusal) {
      await word.ended();
      giveBack(
        draft,
        typed.flatMap(({ line }, index) => (ends[index]?.status === "rejected" ? line : [])),
      );
      return toast.error(`添加失败：${causeOf(refusal.reason)}`);
    }
    if (ends.some((end) => end.status === "fulfilled" && !end.value))
      toast.success("已离线保存，联网后自动同步");
    else toast.success(typed.length > 1 ? `已添加 ${typed.length} 个任务` : "任务已添加");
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
    const typed = lines
      .map((line) => ({ line, task: newTask(line, state, defaults) }))
      .filter(({ task }) => task.title);
    if (typed.length === 0) return toast.error("添加失败：请写上任务名称");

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
    setUnderWay((count) => count + 1);
    await send(draftOf(state), typed);
    setUnderWay((count) => count - 1);
  }

  return { add, isAdding: underWay > 0, word };
}

export type QuickAdd = ReturnType<typeof useQuickAdd>;
