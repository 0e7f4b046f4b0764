import { SlidersHorizontal } from "lucide-react";
import { type MouseEvent, Suspense, useEffect, useRef } from "react";
import {
  Button,
  classes,
  IconButton,
  keepFocus,
  later,
  Spinner,
  useIsMobile,
  usePressOutside,
} from "@/core/ui";
import { useLasting } from "../list/header/useLasting";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { QuadrantButton } from "./QuadrantButton";
import { QuickAddField } from "./QuickAddField";
import { Recognised } from "./Recognised";
import type { QuickAdd } from "./useQuickAdd";

const QuickAddOptions = later(() => import("./QuickAddOptions"));

/** One line that becomes a task, with what more can be said about it. */
export function QuickAddForm({ add, isAdding, word }: QuickAdd) {
  const store = useTasksStore();
  const isPhone = useIsMobile();
  const isEmpty = useTasks((state) => !state.quickAddText.trim());
  const isExpanded = useTasks((state) => state.quickAddExpanded);
  const isSlow = useLasting(isAdding);
  const form = useRef<HTMLFormElement>(null);
  const focusField = () => form.current?.querySelector("textarea")?.focus();
  /** For a press on one of the tools: who types next means this field, and not a row that was chosen before. */
  function keepTyping(event: MouseEvent) {
    keepFocus(event);
    if (!isPhone && !form.current?.contains(document.activeElement)) focusField();
  }
  const collapse = () => store.setState({ quickAddExpanded: false });
  // What the form opened floats outside of it.
  usePressOutside(form, isExpanded && !isPhone, collapse, "[data-popover]");

  useEffect(() => word.end, [word]);

  return (
    <form
      ref={form}
      aria-label="添加任务"
      className="group relative print:hidden"
      onCompositionStart={word.begin}
      onCompositionEnd={word.end}
      onSubmit={(event) => {
        event.preventDefault();
        // What is typed as a tag becomes one as its field is left.
        focusField();
        add();
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || event.defaultPrevented || !isExpanded) return;
        event.preventDefault();
        collapse();
        focusField();
      }}
    >
      <div className="flex items-start gap-0.5 rounded-lg border border-line-strong bg-raised p-[3px] transition-colors focus-within:border-accent not-focus-within:hover:border-faint max-md:flex-wrap">
        <IconButton
          label="更多任务选项"
          active={isExpanded || undefined}
          aria-expanded={isExpanded}
          onMouseDown={keepTyping}
          onClick={() => store.setState({ quickAddExpanded: !isExpanded })}
        >
          <SlidersHorizontal size={16} strokeWidth={1.75} />
        </IconButton>
        <QuickAddField onEnter={() => form.current?.requestSubmit()} />
        <QuadrantButton onMouseDown={keepTyping} />
        {isSlow && (
          <span className="grid size-8 shrink-0 place-items-center text-faint max-md:size-11">
            <Spinner size={14} label="正在添加" />
          </span>
        )}
        {!isEmpty && (
          <Button type="submit" kind="primary" className="max-md:ml-auto" onMouseDown={keepFocus}>
            添加
          </Button>
        )}
      </div>
      {/* On wide windows it lies over the list, so that nothing moves while one types. */}
      <div
        className={classes(
          "empty:hidden md:absolute md:inset-x-0 md:top-full md:z-20 md:mt-1 md:rounded-lg md:border md:border-line md:bg-raised md:shadow-floating",
          !isExpanded && "md:not-group-focus-within:hidden",
        )}
      >
        <Recognised className="max-md:pt-3 md:px-3 md:py-2" />
        {isExpanded && (
          <Suspense>
            <QuickAddOptions />
          </Suspense>
        )}
      </div>
    </form>
  );
}
