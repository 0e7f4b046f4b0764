import { bookReadingStatus, type CatalogBook, type ReadingBook, type YearRecordForm } from "common/reading";
import { createStore } from "zustand/vanilla";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";
import { changedFields } from "@/core/keep-known";
import { messageOf } from "@/core/messageOf";
import { formOf, isLongEnough, type ShownRecord, withStatus } from "../../rules/year";
import { CLOSED_EDITOR, type EditorState } from "./editor-state";
import { createLinking } from "./linking";
import type { Plan, PlanHost } from "./plan";

/** The one record that is being written. Each opening starts afresh: no answer to an earlier one reaches it. */
export function createEditor(plan: Plan, host: PlanHost) {
  const { toast } = host;
  const store = createStore(() => CLOSED_EDITOR);
  const { getState, setState } = store;
  const linking = createLinking(store, plan, host);
  const openings = createLatest();
  let thisOpening = () => false;

  function open(state: Partial<EditorState>) {
    thisOpening = openings.begin();
    linking.dropQuestion();
    setState({ ...CLOSED_EDITOR, year: plan.getState().year, ...state });
  }

  const close = () => open({});
  const edit = (patch: Partial<YearRecordForm>) => setState({ form: { ...getState().form, ...patch } });
  const startNewRecord = () => open({ target: "new", message: "输入书名后可自动匹配微信读书" });

  function openRecordEditor(record: ShownRecord, { autoMatch = true } = {}) {
    const form = formOf(record);
    const linkedBook = plan.getState().books.find(({ id }) => id === record.book_id) ?? null;
    const message = linkedBook ? `已关联微信读书${linkedBook.source_removed ? "书城" : "书架"}` : "";
    open({
      target: record.id,
      form,
      baseline: form,
      untouched: form,
      linkedBook,
      weReadQuery: record.title,
      message,
    });
    if (autoMatch && !linkedBook) void linking.autoMatchWeRead();
  }

  /** Gives the text of its success. The editor stays open after a failure. */
  async function write(failure: string, work: () => Promise<string>) {
    const isStillOpen = thisOpening;
    setState({ isSaving: true });
    try {
      toast.success(await work());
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
    startNewRecord,
    openRecordEditor,

    /** Opens the year's record of this book, or a new one. */
    openBook(book: ReadingBook, message: string) {
      const record = plan.getState().records.find(({ book_id }) => book_id === book.id);
      if (record) return openRecordEditor(record);
      startNewRecord();
      linking.linkBook(book, message);
      edit({ status: bookReadingStatus(book) });
      setState({ untouched: getState().form });
    },

    async saveRecordForm() {
      const { target, form, baseline, year, isSaving } = getState();
      if (target === null || isSaving || !form.title.trim()) return;
      const fieldsOf = (form: YearRecordForm) => ({ ...form, ...withStatus(form, form.status) });
      const changes = changedFields(fieldsOf(baseline), fieldsOf(form), ["status", "finished_on"]);
      await write("保存失败", async () => {
        const isNew = target === "new";
        plan.takeRecord(
          await (isNew
            ? api.reading.createYearRecord({ ...fieldsOf(form), year })
            : api.reading.updateYearRecord(target, changes)),
        );
        return isNew ? "已加入年度计划" : "阅读记录已更新";
      });
    },

    async deleteRecord() {
      const { target, isSaving } = getState();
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
      linking.unlinkBook("");
      edit({ title, author, cover });
      setState({ catalogResults: [] });
      toast.success("已带入书籍资料");
      void linking.autoMatchWeRead();
    },
  };
}

export type Editor = ReturnType<typeof createEditor>;
