import { toLocalDateText } from "common/days";
import { isRecord, isText, parseJsonList } from "common/json";
import { cutText } from "common/text";
import { api, fresh } from "@/core/api";
import { startPolling } from "@/core/async";
import type { Editing } from "./editing";
import type { Lists } from "./lists";
import type { Opening } from "./opening";
import type { Page } from "./page";
import { summaryOf } from "./snapshots";
import { type CloudNoteTemplate, NO_FILTER } from "./state";

const MOST_TEMPLATES = 30;
const LONGEST_TEMPLATE = 100_000;
const SIGNS_OF_SOMEBODY = ["pointermove", "pointerdown", "keydown", "focus", "visibilitychange"];
const LOOK_FOR_NEW_DAY_MS = 30_000;
/** Who writes past midnight may stop to think. */
const LEFT_ALONE_MS = 30 * 60_000;

/** Not from the cache: it may be older than what this page itself wrote. */
const readSetting = async (key: string) => (await fresh(() => api.settings.get(key)))[key] ?? "";

const isTemplate = (value: unknown): value is CloudNoteTemplate =>
  isRecord(value) && [value.id, value.name, value.content].every(isText);

const readTemplates = async () =>
  parseJsonList(await readSetting("cloud_note_templates"))
    .filter(isTemplate)
    .slice(0, MOST_TEMPLATES);

/** Templates, and today's note, which starts from one. */
export function createTemplates(
  page: Page,
  lists: Lists,
  editing: Editing,
  { openCloudNote, fetchNote }: Opening,
) {
  const { getState, setState, toast, attempt } = page;
  const { changeCloudDraft, requestCloudSave } = editing.actions;
  /** The note that was today's, and on which day. */
  let todaysNote = { id: 0, day: "" };

  const openToday = (showEditor: boolean) =>
    attempt("打开今日笔记失败", async () => {
      // What is typed while the server is asked, or when it cannot be, must not go into the note before.
      const day = toLocalDateText(new Date());
      if (getState().currentNote?.daily_date !== day) await openCloudNote(null);
      const note = await fetchNote({
        ask: () => api.cloudNotes.today(),
        retry: () => openToday(showEditor),
        failure: "打开今日笔记失败",
      });
      if (!note) return;
      setState({ ...NO_FILTER, todayMode: true, unloadedCount: 0, notebookDrawerOpen: false });
      lists.changeList(() => [summaryOf(note)]);
      await openCloudNote(note, showEditor);
      todaysNote = { id: note.id, day };
      const isStillEmpty = () => editing.isOpen(note.id) && !getState().draft.content.trim();
      if (note.content.trim() || !isStillEmpty()) return;
      const content = cutText(await readSetting("cloud_note_daily_template"), LONGEST_TEMPLATE);
      if (!content || !isStillEmpty()) return;
      changeCloudDraft({ content, content_html: "" });
      toast.info("已应用每日笔记模板");
      await requestCloudSave();
    });

  const openTodayNote = () => openToday(true);

  /**
   * Who comes back on another day to a page that shows today's note means that day's. Days on which nobody comes get no
   * note.
   */
  function isYesterdays() {
    const { id, day } = todaysNote;
    if (!getState().todayMode || !editing.isOpen(id) || day === toLocalDateText(new Date())) return false;
    return editing.openEdit()?.isSettled() && Date.now() > page.quietUntil + LEFT_ALONE_MS;
  }

  function followDay() {
    // On a phone, the list may be all that is shown.
    if (!document.hidden && isYesterdays()) void openToday(getState().mobileEditorOpen);
  }

  /** The first words of the morning must not go into it. */
  async function leaveYesterdays() {
    if (isYesterdays()) (document.activeElement as HTMLElement | null)?.blur();
  }

  return {
    startFollowingDay() {
      for (const sign of SIGNS_OF_SOMEBODY) window.addEventListener(sign, followDay, { passive: true });
      const stopLooking = startPolling({
        everyMs: LOOK_FOR_NEW_DAY_MS,
        onReturn: false,
        ask: leaveYesterdays,
      });
      return () => {
        stopLooking();
        for (const sign of SIGNS_OF_SOMEBODY) window.removeEventListener(sign, followDay);
      };
    },

    loadTemplates: () =>
      readTemplates().then(
        (personalTemplates) => setState({ personalTemplates }),
        () => {},
      ),

    applyCloudTemplate({ name, content }: CloudNoteTemplate) {
      if (!getState().currentNote) return;
      const written = getState().draft.content.trimEnd();
      if (written && !window.confirm(`将「${name}」模板插入当前笔记末尾？`)) return;
      const insertedContent = written ? `${written}\n\n${content}` : content;
      setState({ insertedContent, templatesOpen: false });
      changeCloudDraft({ content: insertedContent, content_html: "" });
      toast.success(`已应用「${name}」模板`);
    },

    saveNoteAsTemplate: () =>
      attempt("保存模板失败", async () => {
        const { title, content } = getState().draft;
        if (!content.trim()) throw new Error("正文为空，暂时不能保存为模板");
        const template = {
          id: String(Date.now()),
          name: cutText(title.trim() || "未命名模板", 40),
          content: cutText(content.trim(), LONGEST_TEMPLATE),
        };
        // The whole list is written, so it must be the stored one, not one that failed to load or is old.
        const personalTemplates = [...(await readTemplates()), template].slice(-MOST_TEMPLATES);
        await api.settings.update({ cloud_note_templates: JSON.stringify(personalTemplates) });
        setState({ personalTemplates });
        toast.success("已保存为个人模板");
      }),

    setDailyTemplate: ({ name, content }: CloudNoteTemplate) =>
      attempt("设置每日模板失败", async () => {
        await api.settings.update({ cloud_note_daily_template: content });
        toast.success(`已将「${name}」设为每日笔记模板`);
      }),

    openTodayNote,
  };
}
