/*
 * Creates the plan store and the editor store, gives them to the year plan through contexts, and
 * ties them to the page's reading store. Changed books reload the page's workspace, and unsaved
 * edits are reported as yearPlanDirty, which the page checks before it shows something else.
 */
import { parseISO } from "date-fns";
import { useEffect, useState } from "react";
import { useSearchParams } from "react-router";
import { useNewDay } from "@/core/calendar/useToday";
import { useStartedStore } from "@/core/page-store";
import { useAuth } from "@/core/session";
import { useToast } from "@/core/ui";
import { yearInQuery } from "../rules/address";
import { useReadingStore } from "../state/context";
import { ReadingYearPlan } from "./ReadingYearPlan";
import { EditorContext, PlanContext } from "./state/context";
import { createEditor } from "./state/editor";
import { isDirty } from "./state/editor-state";
import { createPlan } from "./state/plan";

/** The year plan with its two stores, which start afresh each time that it is shown. */
export default function YearTab() {
  const page = useReadingStore();
  const [query] = useSearchParams();
  const userId = useAuth().user?.id;
  const host = { userId, toast: useToast(), onBooksChanged: () => void page.reloadWorkspace() };
  const plan = useStartedStore(() =>
    createPlan(yearInQuery(query.get("year")) ?? new Date().getFullYear(), host),
  );
  useNewDay((before) => {
    // Moves on only if the plan shows the year that the past day belonged to. After 31 December
    // 2025 a plan for 2025 goes to 2026, while one for 2023 stays.
    if (plan.getState().year === parseISO(before).getFullYear()) plan.showYear(new Date().getFullYear());
  });
  const [editor] = useState(() => createEditor(plan, host));

  useEffect(() => {
    const report = () => page.setState({ yearPlanDirty: isDirty(editor.getState()) });
    // subscribe tells only of later changes, so the present state is reported once by hand.
    report();
    const unsubscribe = editor.subscribe(report);
    return () => {
      // Comes before close, so that closing the editor causes no further report; the flag is then
      // cleared directly.
      unsubscribe();
      // Whoever leaves the tab has been asked.
      editor.close();
      page.setState({ yearPlanDirty: false });
    };
  }, [page, editor]);

  return (
    <PlanContext value={plan}>
      <EditorContext value={editor}>
        <ReadingYearPlan />
      </EditorContext>
    </PlanContext>
  );
}
