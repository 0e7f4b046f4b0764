import type { TodoSection } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

export interface StoredSection extends Stored, Omit<TodoSection, "id"> {}
const SECTION = defineKind<StoredSection>("todo_section");

/** Kept with the account that owns the list. */
export function createSections({ data }: Backend) {
  const sections = data.collection(SECTION);
  return {
    sections,
    of: (owner: number, listId: number) =>
      sections
        .list(owner)
        .filter(({ list_id }) => list_id === listId)
        .sort((a, b) => a.sort_order - b.sort_order || a.id - b.id),
    isIn: (id: number, listId: number) => sections.locate(id)?.record.list_id === listId,
  };
}
