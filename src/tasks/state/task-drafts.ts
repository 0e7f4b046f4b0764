import type { Todo } from "common/tasks";
import { createStore, type StoreApi } from "zustand/vanilla";
import { createDraft, type Draft, type FormChange } from "../detail/draft/draft";
import {
  formAfterSaving,
  formOf,
  isFromFeishu,
  payloadOf,
  type TodoDetailForm,
  type TodoRepeatScope,
} from "../detail/draft/todo-form";
import { differingFields } from "./offline-ops";
import type { OfflineQueue } from "./offline-queue";
import type { Page } from "./page";
import type { Saving } from "./saving";
import type { TaskActions } from "./task-actions";

const PAUSE_MS = 650;

export interface TaskDraft {
  /** Stays the same when a task made without a network gets its proper id. */
  key: number;
  draft: Draft<Todo, TodoDetailForm>;
  /** Whether the edits of a repeating task are for this occurrence alone. */
  scope: StoreApi<{ repeatScope: TodoRepeatScope }>;
}

interface Writing extends TaskDraft {
  userId: number;
  /** Of the page that shows the task. */
  services: { saving: Saving; updateTodo: TaskActions["updateTodo"] };
}

/**
 * Drafts with something still to send, also those of pages that were left. The next page goes on with them: sent by
 * both, a text would meet a conflict with itself.
 */
const unsent = new Set<Writing>();

/** What is typed into the tasks of this page, in the panel and in the rows: each task has one draft for both. */
export function createTaskDrafts(
  page: Page,
  queue: OfflineQueue,
  saving: Saving,
  updateTodo: TaskActions["updateTodo"],
) {
  const services = { saving, updateTodo };

  function createTaskDraft(first: Todo): Writing {
    const scope = createStore<{ repeatScope: TodoRepeatScope }>(() => ({ repeatScope: "single" }));

    /** The task as it was typed over, and as it is to be. */
    function patchOf({ form, before, record }: FormChange<Todo, TodoDetailForm>) {
      const { repeatScope } = scope.getState();
      const was = payloadOf(before, record, repeatScope);
      const text = isFromFeishu(record) ? "local_description" : "description";
      return {
        from: { ...record, title: was.title, [text]: was[text] },
        patch: payloadOf(form, record, repeatScope),
      };
    }

    const draft = createDraft(first, {
      formOf,
      afterSaving: formAfterSaving,
      send(change) {
        const { from, patch } = patchOf(change);
        return writing.services.updateTodo(from.id, patch, { silent: true, from });
      },
      keep(change) {
        const { from, patch } = patchOf(change);
        writing.services.saving.keep(from, {
          ...differingFields(from, patch),
          repeat_scope: patch.repeat_scope,
        });
      },
      storageKey: ({ id }) => `kelvadore:todo-draft:${page.userId}:${id}`,
      pause: PAUSE_MS,
    });

    const writing: Writing = { key: first.id, draft, scope, userId: page.userId, services };
    draft.subscribe(({ saveState }) => {
      if (saveState === "saved") unsent.delete(writing);
      else unsent.add(writing);
      // Behind the saves that are under way then: they put themselves into the queue in the same moment.
      window.removeEventListener("pagehide", draft.handOver);
      if (!draft.isSaved()) window.addEventListener("pagehide", draft.handOver);
    });
    return writing;
  }

  const drafts: Writing[] = [];
  page.subscribe((state, before) => {
    if (state.todos === before.todos) return;
    for (const { key, draft, services: shownBy } of drafts) {
      const todo = shownBy === services && saving.find(key);
      if (todo) draft.receive(todo);
    }
  });

  return function draftOf(todo: Todo): TaskDraft {
    const isOfTask = ({ key }: TaskDraft) => queue.currentId(key) === queue.currentId(todo.id);
    const known = drafts.find(isOfTask);
    if (known) return known;
    const record = saving.find(todo.id) ?? todo;
    const left = [...unsent].find((writing) => writing.userId === page.userId && isOfTask(writing));
    const writing = left ?? createTaskDraft(record);
    writing.services = services;
    writing.draft.receive(record);
    drafts.push(writing);
    return writing;
  };
}
