import { bySortOrder, orderAfter } from "common/sort-order";
import type { TodoSection } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound } from "../core/http";
import { defineKind } from "../core/kinds";
import { createLists } from "./lists";
import { createTodos } from "./todos";

interface StoredSection extends Stored, Omit<TodoSection, "id"> {}
const SECTION = defineKind<StoredSection>("todo_section");

const show = ({ id, list_id, name, sort_order }: TodoSection): TodoSection => ({
  id,
  list_id,
  name,
  sort_order,
});

/** Kept with the account that owns the list. Call the changes in a transaction. */
export function createSections(backend: Backend) {
  const sections = backend.data.collection(SECTION);
  const { reach, reachedBy, toWrite } = createLists(backend);
  const { todos, write } = createTodos(backend);

  const of = (owner: number, listId: number) =>
    sections
      .list(owner)
      .filter(({ list_id }) => list_id === listId)
      .sort(bySortOrder);

  function findToWrite(user: number, id: number) {
    const section = sections.locate(id);
    if (!section || !reach(user, section.record.list_id)) throw notFound("分区不存在或已被删除");
    toWrite(user, section.record.list_id);
    return section;
  }

  return {
    sections,
    of,
    isIn: (id: number, listId: number) => sections.locate(id)?.record.list_id === listId,
    list: (user: number) => reachedBy(user).flatMap(({ owner, list }) => of(owner, list.id).map(show)),
    create(user: number, listId: number, name: string) {
      const { owner } = toWrite(user, listId);
      return show(
        sections.insert(owner, { name, list_id: listId, sort_order: orderAfter(of(owner, listId)) }),
      );
    },
    change(user: number, id: number, patch: Partial<Pick<TodoSection, "name" | "sort_order">>) {
      const { owner, record } = findToWrite(user, id);
      // Two sections change places by two requests at once. Trading the place keeps every place taken once,
      // also when one of the two requests is lost.
      const holder = of(owner, record.list_id).find(
        (other) => other.id !== id && other.sort_order === patch.sort_order,
      );
      if (holder) sections.update(owner, holder.id, { sort_order: record.sort_order });
      return show(sections.update(owner, id, patch));
    },
    /** Its tasks stay in the list. */
    remove(user: number, id: number) {
      const { owner } = findToWrite(user, id);
      for (const todo of todos.list(owner)) {
        if (todo.section_id === id) write(owner, todo, { section_id: null });
      }
      sections.remove(owner, id);
    },
  };
}
