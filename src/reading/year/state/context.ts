/*
 * Creates the contexts and hooks for the plan store and the editor store; one hook gives the store
 * itself, the other a selected part of its state.
 */
import { createStoreContext } from "@/core/page-store";
import type { Editor } from "./editor";
import type { EditorState } from "./editor-state";
import type { Plan } from "./plan";

const MISUSE = "A piece of the year plan stands outside it";

export const {
  Context: PlanContext,
  useWhole: usePlanStore,
  usePart: usePlan,
} = createStoreContext<ReturnType<Plan["getState"]>, Plan>(MISUSE);

export const {
  Context: EditorContext,
  useWhole: useEditorStore,
  usePart: useEditor,
} = createStoreContext<EditorState, Editor>(MISUSE);
