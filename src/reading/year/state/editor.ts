/*
 * Holds the state of the one open record and the actions on it. Opening a record ends the previous
 * opening, resets the state and starts a kept form, whose changes are copied back into the store.
 * Edits go the other way round: they enter the kept form first and show up in the state through
 * its subscription. Saving and deleting report to the plan, which holds the year's list, while the
 * WeRead actions come from createLinking and share this store. Work that waits for an answer
 * remembers its opening and leaves the editor alone if another has begun.
 */
import { bookReadingStatus, type CatalogBook, type ReadingBook, type YearRecordForm } from "common/reading";
import { createStore } from "zustand/vanilla";
import { ApiError, api } from "@/core/api";
import { createLatest } from "@/core/async";
import { changedFields } from "@/core/keep-known";
import { messageOf } from "@/core/messageOf";
import { createKeptForm } from "@/core/saving/createKeptForm";
import type { FieldNames } from "@/core/saving/edits";
import {
  EMPTY_YEAR_RECORD,
  formOf,
  isLongEnough,
  isShownRecord,
  type ShownRecord,
  withStatus,
} from "../../rules/year";
import { CLOSED_EDITOR, type EditorState } from "./editor-state";
import { createLinking } from "./linking";
import type { Plan, PlanHost } from "./plan";

const FIELD_NAMES: FieldNames<YearRecordForm> = {
  title: "书名",
  author: "作者",
  status: "状态",
  finished_on: "状态",
  book_id: null,
  cover: null,
  rating: null,
};

/**
 * Reads the year's whole list and picks the record by id. A record that isShownRecord rejects
 * counts as missing too, and ends in the same 404.
 */
export async function readRecord({ id, year }: ShownRecord) {
  const record = (await api.reading.yearRecords(year)).filter(isShownRecord).find((each) => each.id === id);
  if (!record) throw new ApiError("阅读记录不存在或已被删除", { status: 404 });
  return record;
}

/** What is stored of a form. */
const fieldsOf = (form: YearRecordForm) => ({ ...form, ...withStatus(form, form.status) });

/** The one record that is being written. Each opening starts afresh: no answer to an earlier one reaches it. */
export function createEditor(plan: Plan, host: PlanHost) {
  const { toast } = host;
  const store = createStore(() => CLOSED_EDITOR);
  const { getState, setState } = store;
  const openings = createLatest();
  // Tells whether the current opening is still the latest. Async work copies it before waiting,
  // because the variable itself moves on with the next opening.
  let thisOpening = () => false;
  // Undefined while the editor is closed; edit, keepOwn and takeTheirs then do nothing.
  let kept: ReturnType<typeof keepForm> | undefined;
  const edit = (change: Partial<YearRecordForm>) => kept?.change(change);
  const linking = createLinking(store, edit, plan, host);

  // The place tells kept forms apart: a stored record uses its id, a new one a text made from the
  // year. Without a record there is nothing to read again, so read stays undefined.
  function keepForm(place: string | number, record?: ShownRecord) {
    const form = createKeptForm(host.userId, {
      place: `year-record:${place}`,
      record,
      formOf: (newest) => (newest ? formOf(newest) : EMPTY_YEAR_RECORD),
      read: record && (() => readRecord(record)),
      fieldNames: FIELD_NAMES,
      // Puts the month through the same status rule as a save does, and turns a null month into
      // the empty string that the input uses.
      asStored: (form) => ({ ...form, finished_on: fieldsOf(form).finished_on ?? "" }),
      keepsRecord: true,
    });
    const stopFollowing = form.subscribe(({ record: _, ...shown }) => {
      const { form } = shown;
      const { linkedBook } = getState();
      // The book in hand is kept while its id still fits the form, since the plan may not list it.
      // If the form says 8 and the linked book is 7, book 8 is looked up in the plan, and a miss
      // gives null.
      const isLinked = form.book_id === (linkedBook?.id ?? null);
      const book = isLinked ? linkedBook : plan.getState().books.find(({ id }) => id === form.book_id);
      setState({ ...shown, linkedBook: book ?? null });
    });
    const stop = form.start();
    return {
      ...form,
      // The subscription ends first, so nothing the form does while stopping can write into the
      // editor's state.
      stop() {
        stopFollowing();
        stop();
      },
    };
  }

  // The old form has to be stopped before the reset, or its subscription could still write into
  // the fresh state. The given state comes last and so may replace the plan's year.
  function open(state: Partial<EditorState>) {
    thisOpening = openings.begin();
    linking.dropQuestion();
    kept?.stop();
    kept = undefined;
    setState({ ...CLOSED_EDITOR, year: plan.getState().year, ...state });
  }

  /** Whoever closes it has saved the form, or has been asked. */
  function close() {
    // Has to come before open, which lets go of the kept form. Opening with nothing leaves target
    // at null, which is the closed state.
    kept?.forgetEdits();
    open({});
  }

  // The place joins the parts that exist: year 2025 and book 8 give "2025:new:8", and without a
  // book it is "2025:new".
  function startNewRecord(book?: ReadingBook) {
    open({ target: "new", message: "输入书名后可自动匹配微信读书" });
    // What was typed for another book waits for its own opening.
    kept = keepForm([getState().year, "new", book?.id].filter(Boolean).join(":"));
  }

  function openRecordEditor(record: ShownRecord, { autoMatch = true } = {}) {
    const form = formOf(record);
    const { books, isShelfKnown } = plan.getState();
    const linkedBook = books.find(({ id }) => id === record.book_id) ?? null;
    // The record names a book, but the shelf never loaded, so its absence proves nothing. No match
    // is started then, as it could replace a link that is still good.
    const isOutOfSight = !linkedBook && !isShelfKnown && record.book_id !== null;
    const message = linkedBook
      ? `已关联微信读书${linkedBook.source_removed ? "书城" : "书架"}`
      : isOutOfSight
        ? "微信读书书架没有加载出来，已有的关联保持不变"
        : "";
    open({
      target: record.id,
      year: record.year,
      form,
      untouched: form,
      linkedBook,
      weReadQuery: record.title,
      message,
    });
    // Follows open, which would otherwise drop it, and precedes the match, whose edits need a kept
    // form.
    kept = keepForm(record.id, record);
    if (autoMatch && !linkedBook && !isOutOfSight) void linking.autoMatchWeRead({ isUnasked: true });
  }

  /** Gives the text of its success. The editor stays open after a failure. */
  async function write(failure: string, work: () => Promise<string>) {
    const isStillOpen = thisOpening;
    setState({ isSaving: true });
    try {
      toast.success(await work());
      host.onBooksChanged();
      // The success is reported and passed on in any case, but a record opened meanwhile stays
      // open. Closing also resets isSaving.
      if (isStillOpen()) close();
    } catch (error) {
      toast.error(messageOf(error, failure));
      if (isStillOpen()) setState({ isSaving: false });
    }
  }

  return {
    ...store,
    ...linking,
    close,
    edit,
    // Wrapped so that a caller's argument, such as a click event, is not taken for a book.
    startNewRecord: () => startNewRecord(),
    openRecordEditor,
    keepOwn: (part: string) => kept?.keepOwn(part),
    takeTheirs: (part: string) => kept?.takeTheirs(part),

    /** Opens the year's record of this book, or a new one. */
    openBook(book: ReadingBook, message: string) {
      const record = plan.getState().records.find(({ book_id }) => book_id === book.id);
      if (record) return openRecordEditor(record);
      startNewRecord(book);
      linking.linkBook(book, message);
      edit({ status: bookReadingStatus(book) });
      // Linking and status were filled in for the user, so the result becomes the state to compare
      // with. Set any earlier, isDirty would count them as the user's own changes.
      setState({ untouched: getState().form });
    },

    async saveRecordForm() {
      const { target, form, year, isSaving } = getState();
      if (!kept || isSaving || !form.title.trim()) return;
      const { save } = kept;
      await write("保存失败", async () => {
        const create = (form: YearRecordForm, _: unknown, key: string) =>
          api.reading.createYearRecord({ ...fieldsOf(form), year }, key);
        // With a newest record, the two forms are compared after the same status rule and sent
        // along with the revision they were compared to. Without one, the record is created.
        const saved = await save(
          (form, newest, key) =>
            newest
              ? api.reading.updateYearRecord(newest.id, {
                  ...changedFields(fieldsOf(formOf(newest)), fieldsOf(form), ["status", "finished_on"]),
                  expected_revision: newest.revision,
                })
              : create(form, newest, key),
          create,
        );
        plan.takeRecord(saved);
        return target === "new" ? "已加入年度计划" : "阅读记录已更新";
      });
    },

    async deleteRecord() {
      const { target, isSaving } = getState();
      // Both "new" and null fail the number check. The question to the user comes last, so it is
      // put only when a deletion can follow.
      if (typeof target !== "number" || isSaving || !window.confirm("确定删除这条阅读记录吗？")) return;
      await write("删除失败", async () => {
        await api.reading.deleteYearRecordById(target);
        plan.dropRecord(target);
        return "阅读记录已删除";
      });
    },

    async searchCatalogue() {
      const { catalogQuery, isSearchingCatalog } = getState();
      if (isSearchingCatalog || !isLongEnough(catalogQuery)) return;
      const isStillOpen = thisOpening;
      setState({ isSearchingCatalog: true });
      try {
        const catalogResults = await api.reading.searchCatalog(catalogQuery.trim());
        // The flag needs no clearing here, because the later opening has already reset it.
        if (!isStillOpen()) return;
        setState({ catalogResults, isSearchingCatalog: false });
        if (catalogResults.length === 0) toast.info("没有找到匹配资料，可以继续手动填写");
      } catch (error) {
        if (!isStillOpen()) return;
        setState({ isSearchingCatalog: false });
        toast.error(messageOf(error, "书籍资料搜索失败"));
      }
    },

    takeCatalogBook({ title, author, cover }: CatalogBook) {
      // Comes first because the old link belongs to the former book. It also drops a question on
      // its way; otherwise the match below would find the busy flag set and do nothing.
      linking.unlinkBook("");
      edit({ title, author, cover });
      setState({ catalogResults: [] });
      toast.success("已带入书籍资料");
      void linking.autoMatchWeRead();
    },
  };
}

export type Editor = ReturnType<typeof createEditor>;
