import { toggledSet } from "common/collections";
import { isInTag, typedTag } from "common/tag-paths";
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { isValidTagName, moveTag } from "../tags/tag-tree";
import type { Page } from "./page";
import type { StartData } from "./start-data";
import type { StreamService } from "./stream";

export interface TagActions {
  /** Folds or unfolds the tags below this one. */
  toggleTagGroup(name: string): void;
  /** Moves a tag to the place of one of its siblings. */
  reorderTag(dragged: string, target: string): void;
  /** Asks for the new name. */
  renameTag(name: string): Promise<void>;
  /** Asks for the tag that takes the notes over. */
  mergeTag(name: string): Promise<void>;
  /** Asks whether the notes go as well, and then once more. */
  deleteTag(name: string): Promise<void>;
}

export function createTagActions(
  { getState, setState, toast }: Page,
  stream: StreamService,
  { loadTags, refreshCounts }: StartData,
): TagActions {
  /** New names that could not be saved, by the present one. The next question starts with them. */
  const refusedNames = new Map<string, string>();

  function saveTagOrder(tagOrder: readonly string[]) {
    setState({ tagOrder });
    api.settings
      .update({ quick_notes_tag_order: JSON.stringify(tagOrder) })
      .catch(() => toast.error("标签排序保存失败"));
  }

  /** Null when the user gave up or typed nothing usable. */
  function askForName(question: string, name: string, suggestion = "") {
    const answer = typedTag(window.prompt(question, suggestion) ?? "");
    if (!answer || answer === name) return null;
    if (isValidTagName(answer)) return answer;
    toast.error("标签只能使用文字、数字、表情、下划线、短横线和 /");
    return null;
  }

  /** Lets the filter follow a tag that is called otherwise now; null for one that is gone. */
  function moveFilter(name: string, target: string | null) {
    const { tagFilter } = getState();
    if (isInTag(tagFilter, name))
      setState({ tagFilter: target === null ? "" : target + tagFilter.slice(name.length) });
  }

  const dropFromOrder = (name: string) =>
    saveTagOrder(getState().tagOrder.filter((other) => !isInTag(other, name)));

  return {
    toggleTagGroup: (name) => setState({ collapsedTags: toggledSet(getState().collapsedTags, name) }),

    reorderTag(dragged, target) {
      const { tags, tagOrder } = getState();
      const order = moveTag(tags, tagOrder, dragged, target);
      if (order) saveTagOrder(order);
    },

    async renameTag(name) {
      const newName = askForName("输入新的标签名称", name, refusedNames.get(name) ?? name);
      refusedNames.delete(name);
      if (!newName) return;
      try {
        await api.tags.update(name, newName);
        saveTagOrder(
          getState().tagOrder.map((other) =>
            isInTag(other, name) ? newName + other.slice(name.length) : other,
          ),
        );
        moveFilter(name, newName);
        await Promise.all([loadTags(), stream.loadNotes()]);
        toast.success("标签已重命名");
      } catch (error) {
        refusedNames.set(name, newName);
        toast.error(messageOf(error, "标签重命名失败"));
      }
    },

    async mergeTag(name) {
      const target = askForName(`将 #${name} 合并到哪个标签？`, name);
      if (!target) return;
      try {
        const { updated } = await api.tags.merge(name, target);
        dropFromOrder(name);
        moveFilter(name, target);
        await Promise.all([loadTags(), stream.loadNotes()]);
        toast.success(`已合并 ${updated} 条随手记`);
      } catch (error) {
        toast.error(messageOf(error, "标签合并失败"));
      }
    },

    async deleteTag(name) {
      const count = getState().tags.find((tag) => tag.name === name)?.count ?? 0;
      const withNotes = window.confirm(
        `标签“${name}”下有 ${count} 条随手记。\n\n确定：标签和内容一起移入回收站\n取消：只删除标签，保留内容`,
      );
      const sure = window.confirm(
        withNotes
          ? `确认将标签“${name}”及其 ${count} 条随手记移入回收站？`
          : `确认只删除标签“${name}”，保留其下 ${count} 条随手记？`,
      );
      if (!sure) return;
      try {
        await api.tags.delete(name, withNotes);
        dropFromOrder(name);
        moveFilter(name, null);
        await Promise.all([loadTags(), stream.loadNotes()]);
        toast.success("标签已删除");
        refreshCounts();
      } catch (error) {
        toast.error(messageOf(error, "标签删除失败"));
      }
    },
  };
}
