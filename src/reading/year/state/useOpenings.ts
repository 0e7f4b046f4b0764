import { useEffect, useRef } from "react";
import { useSearchParams } from "react-router";
import { useToast } from "@/core/ui";
import { idInQuery, yearInQuery } from "../../rules/address";
import { useReading, useReadingStore } from "../../state/context";
import { useEditorStore, usePlan, usePlanStore } from "./context";

/** What opens in the plan by itself: the year and the record of the address, and the book that was handed over. */
export function useOpenings() {
  const [page, plan, editor, toast] = [useReadingStore(), usePlanStore(), useEditorStore(), useToast()];
  const [query] = useSearchParams();
  const [citedYear, citedRecord] = [yearInQuery(query.get("year")), idInQuery(query.get("record"))];
  const initialBook = useReading((state) => state.yearPlanInitialBook);
  const loadedYear = usePlan((state) => (state.isLoading || state.loadError ? undefined : state.year));
  const handled = useRef("");

  useEffect(() => {
    if (citedYear) plan.showYear(citedYear);
  }, [plan, citedYear]);

  useEffect(() => {
    if (!citedRecord || !loadedYear || (citedYear && citedYear !== loadedYear)) return;
    // A link without a year means the year that was shown when it came, not each one that is turned to.
    const link = `${citedYear} ${citedRecord}`;
    if (handled.current === link) return;
    handled.current = link;
    const record = plan.getState().records.find(({ id }) => id === citedRecord);
    if (!record) return toast.error("引用的年度阅读记录已不可用");
    plan.setState({ filter: "all" });
    editor.openRecordEditor(record, { autoMatch: false });
  }, [plan, editor, toast, citedYear, citedRecord, loadedYear]);

  useEffect(() => {
    if (!initialBook || !loadedYear) return;
    page.setState({ yearPlanInitialBook: null });
    editor.openBook(initialBook, "已从书架带入书籍与微信读书进度");
  }, [page, editor, initialBook, loadedYear]);
}
