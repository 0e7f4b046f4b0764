import { INBOX_NAME } from "common/task-codes";
import { isInboxName, type Todo, type TodoList } from "common/tasks";

/** Whether the page was led to a list that is not there any more. Before any list is known, none counts as gone. */
export const isListGone = ({ lists, selectedListId }: { lists: TodoList[]; selectedListId: number | null }) =>
  selectedListId !== null && lists.length > 0 && !lists.some(({ id }) => id === selectedListId);

/** How the tasks are shown: whatever is no open list has rows alone. */
export const shownListView = <View extends string>(state: {
  selectedListId: number | null;
  listViewMode: View;
}) => (state.selectedListId === null ? "list" : state.listViewMode);

export const isInboxList = (list: Pick<TodoList, "name">) => isInboxName(list.name);

export const findInboxList = (lists: TodoList[]) =>
  lists.find((list) => list.name === INBOX_NAME) ?? lists.find(isInboxList);

export function isInInbox(todo: Pick<Todo, "list_id">, lists: TodoList[]) {
  return todo.list_id === null || lists.some((list) => list.id === todo.list_id && isInboxList(list));
}

export function listLabel(lists: TodoList[], listId: number | null) {
  const list = lists.find(({ id }) => id === listId);
  return list && !isInboxList(list) ? list.name : INBOX_NAME;
}

/** The lists for a picker: of several inboxes only the current one, or else the proper one. */
export function listChoices(lists: TodoList[], currentListId?: number | null) {
  const inbox = lists.find((list) => list.id === currentListId && isInboxList(list)) ?? findInboxList(lists);
  return lists.flatMap((list) => {
    if (!isInboxList(list)) return [list];
    return list === inbox ? [{ ...list, name: INBOX_NAME }] : [];
  });
}
