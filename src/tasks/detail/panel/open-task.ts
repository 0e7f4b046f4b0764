import type { Todo } from "common/tasks";
import { createStore } from "zustand/vanilla";
import { createDraft } from "../draft/draft";
import { todoTextsKey } from "../draft/kept-texts";
import {
  formAfterSaving,
  formOf,
  payloadOf,
  type TodoRepeatScope,
  type TodoSavePayload,
} from "../draft/todo-form";
import { createSideLists } from "../side-lists/side-lists";

export type SaveTodo = (
  payload: TodoSavePayload,
  options: { silent: boolean; from: Todo },
) => Promise<unknown>;

/** The page's record of a task, also by the id that it had before it reached the server. */
export type FindTodo = (todoId: number) => Todo | undefined;

interface TaskOptions {
  repeatScope: TodoRepeatScope;
  /** The description as the editor last reported it. */
  described: { markdown: string; html: string };
}

const PAUSE_MS = 650;
const UNTOUCHED: TaskOptions = { repeatScope: "single", described: { markdown: "", html: "" } };

/** Everything about one task that the panel shows, from its first opening until the page closes. */
export function createOpenTask(first: Todo, userId: number | undefined, find: FindTodo) {
  let todo = first;
  let saveTodo: SaveTodo = () => Promise.reject(new Error("The task is not shown yet"));
  const options = createStore(() => UNTOUCHED);
  const draft = createDraft(first, {
    formOf,
    afterSaving: formAfterSaving,
    send: (form, record) =>
      saveTodo(payloadOf(form, record, options.getState().repeatScope), { silent: true, from: record }),
    latest: ({ id }) => find(id),
    storageKey: ({ id }) => todoTextsKey(userId, id),
    pause: PAUSE_MS,
  });

  return {
    /** Stays the same when a task made without a network gets its proper id. */
    key: first.id,
    currentId: () => todo.id,
    draft,
    options,
    lists: createSideLists(() => todo.id),
    /** Takes the page's latest record, and the way to save exactly this task. */
    follow(record: Todo, save: SaveTodo) {
      todo = record;
      saveTodo = save;
      draft.receive(record);
    },
    /** The task is opened, for the first time or again. */
    enter: () => options.setState(UNTOUCHED),
    descriptionHtml() {
      const { markdown, html } = options.getState().described;
      return markdown === draft.getState().form.description ? html : "";
    },
  };
}

export type OpenTask = ReturnType<typeof createOpenTask>;
