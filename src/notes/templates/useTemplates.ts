/*
 * Inserts templates into the draft and keeps the personal list in the settings. Saving and
 * deleting both hand saveTemplates a function from the old list to the new one, which shows the
 * result at once and then applies it to the stored list. The savingTemplates flag in the notes
 * store lets one such change run at a time.
 */
import { newId } from "common/new-id";
import { cutText } from "common/text";
import { flushSync } from "react-dom";
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { useToast } from "@/core/ui";
import { useNotesStore } from "../state/NotesProvider";
import { MOST_TEMPLATES, readTemplates } from "../state/start-data";
import type { QuickNoteTemplate } from "../state/state";
import { BUILTIN_NOTE_TEMPLATES } from "./builtin-templates";

type Templates = readonly QuickNoteTemplate[];

/** The draft with a template below it; an empty one becomes the template. */
const withTemplate = (draft: string, { content }: QuickNoteTemplate) =>
  draft.trim() ? `${draft.trimEnd()}\n\n${content}` : content;

export function useTemplates() {
  const store = useNotesStore();
  const toast = useToast();

  /** True when the change is stored. It goes onto the stored list, which another device may have changed. */
  async function saveTemplates(change: (templates: Templates) => Templates) {
    const { personalTemplates: before, savingTemplates } = store.getState();
    // A second change during a running one is dropped without a message; its caller just gets
    // false.
    if (savingTemplates) return false;
    // Shows the change before the request ends. With A held here, saving C shows A, C straight
    // away.
    store.setState({ personalTemplates: change(before), savingTemplates: true });
    try {
      const stored = await api.settings.get("quick_notes_", { cache: "no-store" });
      // The change runs a second time, now on the fresh list, so it must depend on nothing but its
      // argument. If another device has added B, the result is A, B, C, and that replaces what was
      // shown.
      const personalTemplates = change(readTemplates(stored.quick_notes_templates));
      await api.settings.update({ quick_notes_templates: JSON.stringify(personalTemplates) });
      store.setState({ personalTemplates, savingTemplates: false });
      return true;
    } catch (error) {
      // Takes the shown change back and frees the flag, without which no later change could start.
      store.setState({ personalTemplates: before, savingTemplates: false });
      toast.error(messageOf(error, "保存模板失败"));
      return false;
    }
  }

  return {
    insertTemplate(template: QuickNoteTemplate) {
      // The editor puts its cursor behind a text that arrives before the focus does.
      flushSync(() => {
        store.changeDraft(withTemplate(store.getState().draft, template));
        store.setState({ templatePanelOpen: false });
      });
      store.focusComposer();
    },

    async saveTemplateFromDraft(typedName: string) {
      const name = typedName.trim();
      const { draft, personalTemplates } = store.getState();
      // The first reason that applies is the one shown, and false means that none does. The name
      // “灵感” is refused because a built-in template has it.
      const refusal =
        (!name && "请输入模板名称") ||
        (!draft.trim() && "请先在编辑框中写入模板内容") ||
        ([...BUILTIN_NOTE_TEMPLATES, ...personalTemplates].some((other) => other.name === name) &&
          "已有同名模板") ||
        (personalTemplates.length >= MOST_TEMPLATES &&
          `最多保存 ${MOST_TEMPLATES} 个个人模板，请先删除不用的`);
      if (refusal) {
        toast.error(refusal);
        return false;
      }
      const template = { id: newId(), name: cutText(name, 32), content: cutText(draft, 5000) };
      const isSaved = await saveTemplates((templates) => [...templates, template]);
      if (isSaved) toast.success("已保存为个人模板，可在其他设备使用");
      return isSaved;
    },

    async deleteTemplate({ id, name }: QuickNoteTemplate) {
      if (!window.confirm(`删除个人模板“${name}”？`)) return;
      // Filters by id, because the function also runs on a freshly read list whose objects are not
      // the ones shown.
      await saveTemplates((templates) => templates.filter((template) => template.id !== id));
    },
  };
}
