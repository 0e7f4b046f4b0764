import { useEffect, useRef } from "react";
import { useSearchParams } from "react-router";
import { useFormOfDeleted } from "@/core/saving/useFormOfDeleted";
import { useToast } from "@/core/ui";
import { idInQuery, yearInQuery } from "../../rules/address";
import type { ShownRecord } from "../../rules/year";
import { useReading, useReadingStore } from "../../state/context";
import { useEditor, useEditorStore, usePlan, usePlanStore } from "./context";
import { readRecord } from "./editor";

/**
 * What opens in the plan by itself: the year and the record of the address, the book that was handed over, and a record
 * that was deleted while text waited in it.
 */
export function useOpenings() {
  const [page, plan, editor, toast] = [useReadingStore(), usePlanStore(), useEditorStore(), useToast()];
  const [query] = useSearchParams();
  const [citedYear, citedRecord] = [yearInQuery(query.get("year")), idInQuery(query.get("record"))];
  const initialBook = useReading((state) => state.yearPlanInitialBook);
  const loadedYear = usePlan((state) => (state.isLoading || state.loadError ? undefined : state.year));
  const handled = useRef("");
  const isEditing = useEditor((state) => state.target !== null);

  useFormOfDeleted<ShownRecord>(
    "year-record",
    (_, record) => readRecord(record),
    isEditing,
    (record) => editor.openRecordEditor(record, { autoMatch: false }),
  );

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
