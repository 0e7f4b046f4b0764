import type { TodoSection } from "common/tasks";
import { api } from "@/core/api";
import type { LoadingService } from "./loading";
import { causeOf, type Page } from "./page";
import { inOrder } from "./sidebar-order";

export interface SectionActions {
  /** In the open list. */
  createSection(name: string): Promise<void>;
  /** Asks for the name. */
  renameSection(section: TodoSection): Promise<void>;
  /** Asks first. */
  deleteSection(section: TodoSection): Promise<void>;
  moveSection(section: TodoSection, step: -1 | 1): Promise<void>;
}

export function createSections(
  page: Page,
  { refreshTodoData, whileWriting }: LoadingService,
): SectionActions {
  const { getState, setState, toast } = page;
  /** What was typed as the name of a section and could not be saved. The next question starts with it. */
  const refusedNames = new Map<number, string>();

  /** False when it failed, which the user is told. */
  async function act(action: string, send: () => Promise<unknown>) {
    try {
      await whileWriting(send);
    } catch (error) {
      toast.error(`${action}失败：${causeOf(error)}`);
      return false;
    }
    await refreshTodoData();
    return true;
  }

  return {
    async createSection(name) {
      // Read before the request, so a list chosen while it runs does not receive the section.
      const { selectedListId, newNames } = getState();
      if (selectedListId === null || !name.trim()) return;
      try {
        await whileWriting(() => api.todoSections.create(selectedListId, name.trim(), newNames.section?.key));
      } catch (error) {
        toast.error(causeOf(error, "创建分区失败"));
        return;
      }
      // `newNames` is taken from the state anew, since names of other kinds may have been typed
      // during the wait.
      setState(({ newNames }) => ({ sectionFormOpen: false, newNames: { ...newNames, section: undefined } }));
      await refreshTodoData();
      toast.success("分区已创建");
    },

    async renameSection({ id, name }) {
      const refused = refusedNames.get(id);
      const wanted = window.prompt("分区名称", refused ?? name)?.trim();
      // Dropped whatever the answer was; only a failed write below puts a name back.
      refusedNames.delete(id);
      if (!wanted || wanted === name) return;
      const isDone = await act("重命名分区", () => api.todoSections.update(id, { name: wanted }));
      if (!isDone) refusedNames.set(id, wanted);
    },

    async deleteSection({ id, name }) {
      if (!window.confirm(`删除分区「${name}」？任务会保留在清单中。`)) return;
      await act("删除分区", () => api.todoSections.delete(id));
    },

    async moveSection(section, step) {
      const siblings = inOrder(getState().sections.filter(({ list_id }) => list_id === section.list_id));
      // Step -1 from the first place gives index -1, and step 1 from the last gives the length.
      // Both read undefined, which ends the move.
      const neighbour = siblings[siblings.findIndex(({ id }) => id === section.id) + step];
      if (!neighbour) return;
      // The two trade places: orders 3 and 5 become 5 and 3, and no other section is written.
      await act("移动分区", () =>
        Promise.all([
          api.todoSections.update(section.id, { sort_order: neighbour.sort_order }),
          api.todoSections.update(neighbour.id, { sort_order: section.sort_order }),
        ]),
      );
    },
  };
}
