/*
 * Loads the signed-in user's tasks into a store of its own and shows them in four panels, as a
 * grid with labelled axes or as a board. The store's tasks are sorted into quadrants here and
 * handed to the panels together with the store, through which the cards send their changes. Such a
 * change alters the store's tasks, and so comes back to the panels through the same sorting.
 */
import { Columns4, Grid2x2 } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { useToday } from "@/core/calendar/useToday";
import { usePreferences } from "@/core/preferences";
import { useAuth } from "@/core/session";
import { FailedState, LoadingState, PageHeaderAction, Segmented, useToast } from "@/core/ui";
import { createMatrix } from "./matrix-store";
import { QuadrantPanel } from "./QuadrantPanel";
import { MATRIX_QUADRANTS, sortIntoQuadrants } from "./quadrant-tasks";
import "./matrix.css";

const LAYOUTS = [
  { value: "matrix", label: "四象限", icon: Grid2x2 },
  { value: "board", label: "看板", icon: Columns4 },
];

/** All top-level tasks by importance and urgency. */
export default function EisenhowerMatrix() {
  // Keyed by the user: when another signs in, the page is built anew with an empty store, and no
  // tasks of the former user remain. Without a user nothing is drawn.
  const { user } = useAuth();
  return user && <MatrixPage key={user.id} />;
}

function MatrixPage() {
  const toast = useToast();
  // Made once for each mounted page by the initialiser. Made in the body, a new store would come
  // with every drawing and lose its tasks.
  const [matrix] = useState(() => createMatrix(toast));
  const { getPref, setPref } = usePreferences();
  // Any value but "board", a missing one included, means the matrix.
  const layout = getPref("matrixViewMode") === "board" ? "board" : "matrix";
  const todos = useStore(matrix, (state) => state.todos);
  const today = useToday();
  const failure = useStore(matrix, (state) => state.failure);
  // Undefined until the first answer, which keeps the waiting or failed state on the page. An
  // empty answer still gives four quadrants, each with nothing in it.
  const quadrants = useMemo(() => todos && sortIntoQuadrants(todos), [todos]);
  const openCount = useMemo(() => todos?.filter((todo) => !todo.completed).length, [todos]);

  useEffect(() => {
    // Needs no catch: a failed load is caught in the store, which keeps the reason in `failure`
    // while there are no tasks. Trying again clears that first, so the loading state returns.
    matrix.load();
  }, [matrix]);

  return (
    <div className="flex h-full flex-col">
      <header className="flex items-center gap-4 px-5 pt-4 pb-3 max-md:px-3 max-md:pt-2 max-md:pb-1.5">
        <div className="min-w-0 flex-1">
          <h1 className="font-semibold text-xl max-md:sr-only">四象限矩阵</h1>
          <p className="text-muted text-sm max-md:text-xs">
            {/* Where the line is too long it breaks after a dot. */}
            {[
              "所有清单中的任务会自动进入四象限",
              "拖拽即可调整重要与紧急属性",
              openCount === undefined ? "" : `共 ${openCount} 个未完成任务`,
            ].map((part, index) => (
              <span key={part} className="inline-block whitespace-pre">
                {part}
                {index < 2 && " · "}
              </span>
            ))}
          </p>
        </div>
        <PageHeaderAction>
          <Segmented
            label="选择四象限显示模式"
            options={LAYOUTS}
            value={layout}
            onChange={(value) => setPref("matrixViewMode", value)}
          />
        </PageHeaderAction>
      </header>
      {quadrants ? (
        <div className={layout === "board" ? "matrix-board" : "matrix-grid"}>
          {layout === "matrix" && <AxisLabels />}
          {MATRIX_QUADRANTS.map((quadrant) => (
            <QuadrantPanel
              key={quadrant.key}
              quadrant={quadrant}
              tasks={quadrants[quadrant.key]}
              matrix={matrix}
              today={today}
            />
          ))}
        </div>
      ) : (
        <div className="min-h-0 flex-1">
          {failure ? <FailedState message={failure} onRetry={matrix.load} /> : <LoadingState />}
        </div>
      )}
    </div>
  );
}

/**
 * Each area names a place in the grid's template. Labels without `isUpright` get no data-upright
 * attribute at all.
 */
const AXES = [
  { area: "urgent", label: "← 紧急" },
  { area: "calm", label: "不紧急 →" },
  { area: "important", label: "重要 ↑", isUpright: true },
  { area: "minor", label: "不重要 ↓", isUpright: true },
];

const AxisLabels = () =>
  AXES.map(({ area, label, isUpright }) => (
    <span key={area} className="matrix-axis" data-upright={isUpright} style={{ gridArea: area }}>
      {label}
    </span>
  ));
