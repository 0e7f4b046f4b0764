import { splitCodes } from "common/task-codes";
import { AGENT_RESOURCES, fieldsOf, matching, type Resource } from "../agent-tools";
import type { Backend } from "../core/backend";
import { createLists, type ReachedList } from "./lists";
import type { StoredTodo } from "./records";
import { createTodos } from "./todos";

const FROM_OUTSIDE = ["微信", "飞书", "邮件"];

export type Owned = { owner: number; todo: StoredTodo };

const isFromOutside = ({ tags }: StoredTodo) => splitCodes(tags).some((tag) => FROM_OUTSIDE.includes(tag));

/** Anybody can share a list with the user unasked, so what stands in another's list is foreign too. */
export const isForeignTodo = (user: number, { owner, todo }: Owned) => owner !== user || isFromOutside(todo);

export const stateOf = ({ completed, abandoned }: StoredTodo) =>
  completed ? "已完成" : abandoned ? "已放弃" : "未完成";

export const momentOf = (day: string | null, time: string | null) =>
  day ? `${day} ${time ?? ""}`.trim() : undefined;

const lineOf = (todo: StoredTodo) => `- #${todo.id} ${todo.title}（${stateOf(todo)}）`;

function todoResource(backend: Backend, user: number, { owner, todo }: Owned): Resource {
  const steps = () =>
    createTodos(backend)
      .todos.list(owner)
      .filter(({ parent_id, deleted_at }) => parent_id === todo.id && !deleted_at);

  function text() {
    const facts = fieldsOf({
      状态: stateOf(todo),
      开始: momentOf(todo.start_date, todo.start_time),
      截止: momentOf(todo.due_date, todo.due_time),
      标签: todo.tags || undefined,
    });
    const lines = facts.map(({ label, value }) => `${label}：${value}`);
    return [...lines, todo.description, todo.local_description, ...steps().map(lineOf)]
      .filter(Boolean)
      .join("\n");
  }
  return {
    id: todo.id,
    label: todo.title,
    url: `/todos?todo=${todo.id}`,
    text,
    // Its text names its steps. Looked for only when asked, since a search makes a resource of every match.
    get isForeign() {
      return isForeignTodo(user, { owner, todo }) || steps().some(isFromOutside);
    },
  };
}

function listResource(backend: Backend, user: number, { owner, list }: Omit<ReachedList, "role">): Resource {
  const open = createTodos(backend)
    .todos.list(owner)
    .filter(({ list_id }) => list_id === list.id || (list.inbox && list_id === null))
    .filter(({ completed, abandoned, deleted_at }) => !completed && !abandoned && !deleted_at);
  return {
    id: list.id,
    label: list.name,
    url: `/todos?list=${list.id}`,
    text: () => open.map(lineOf).join("\n"),
    isForeign: owner !== user || open.some(isFromOutside),
  };
}

export const TASK_RESOURCES = [
  AGENT_RESOURCES.row({
    type: "todo",
    kind: "待办",
    search: (backend, user, query) =>
      matching(createTodos(backend).visibleTo(user), query, ({ todo }) => [
        todo.title,
        todo.description,
        todo.local_description,
      ])
        .sort((a, b) => b.todo.id - a.todo.id)
        .map((found) => todoResource(backend, user, found)),
    find(backend, user, id) {
      const found = createTodos(backend).locate(user, id);
      return found && !found.todo.deleted_at ? todoResource(backend, user, found) : undefined;
    },
  }),
  AGENT_RESOURCES.row({
    type: "todo_list",
    kind: "待办清单",
    search(backend, user, query) {
      const { lists, sharedWith } = createLists(backend);
      const reached = [...lists.list(user).map((list) => ({ owner: user, list })), ...sharedWith(user)];
      return matching(reached, query, ({ list }) => [list.name]).map((each) =>
        listResource(backend, user, each),
      );
    },
    find(backend, user, id) {
      const reached = createLists(backend).reach(user, id);
      return reached && listResource(backend, user, reached);
    },
  }),
];
