/*
 * Draws a row of tabs and, where children are given, one panel that the chosen tab labels. The
 * choice lives with the caller: a click or a key only reports the new value through `onChange`,
 * and the next render marks it. One `useId` prefix ties the buttons, the panel and the focus move
 * together.
 */
import { type KeyboardEvent, type ReactNode, useId } from "react";
import { classes } from "./classes";

interface TabsProps<Value> {
  label?: string;
  tabs: readonly { value: Value; label: ReactNode }[];
  value: Value;
  onChange(value: NoInfer<Value>): void;
  /** Underlined words, or equal parts of one grey bar. */
  look?: "line" | "bar";
  className?: string;
  /** The panel of the chosen tab. */
  children?: ReactNode;
  panelClassName?: string;
}

/** One stop for the Tab key; the arrows, Home and End choose. */
export function Tabs<Value extends string | number>(props: TabsProps<Value>) {
  const { label, tabs, value, onChange, look = "line", className, children, panelClassName } = props;
  const id = useId();
  const hasPanel = children !== undefined;
  // It is -1 when no tab has the value: then none is selected, but the first still takes the Tab
  // key.
  const current = tabs.findIndex((tab) => tab.value === value);

  function onKeyDown(event: KeyboardEvent, from: number) {
    const to = { ArrowRight: from + 1, ArrowLeft: from - 1, Home: 0, End: -1 }[event.key];
    // With three tabs, ArrowRight on the last gives 3 % 3 = 0, the first; ArrowLeft on the first
    // gives -1, which `at` reads as the last.
    const tab = to === undefined ? undefined : tabs.at(to % tabs.length);
    if (!tab || event.altKey || event.metaKey) return;
    event.preventDefault();
    event.stopPropagation();
    document.getElementById(`${id}-${tab.value}`)?.focus();
    onChange(tab.value);
  }

  return (
    <>
      <div role="tablist" aria-label={label} data-look={look} className={classes("kit-tabs", className)}>
        {tabs.map((tab, index) => (
          <button
            key={tab.value}
            id={`${id}-${tab.value}`}
            type="button"
            role="tab"
            aria-selected={index === current}
            aria-controls={hasPanel ? id : undefined}
            tabIndex={index === Math.max(current, 0) ? 0 : -1}
            onClick={() => onChange(tab.value)}
            onKeyDown={(event) => onKeyDown(event, index)}
          >
            {tab.label}
          </button>
        ))}
      </div>
      {hasPanel && (
        <div id={id} role="tabpanel" aria-labelledby={`${id}-${value}`} className={panelClassName}>
          {children}
        </div>
      )}
    </>
  );
}
