/*
 * Offers the two layouts of the matrix as a pair of buttons and reads the chosen one from the
 * preferences. Nothing is kept here: a press writes the preference, and the pressed state is
 * derived from it.
 */
import { Columns4, Grid2x2 } from "lucide-react";
import { usePreferences } from "@/core/preferences";
import { classes } from "@/core/ui";

const LAYOUTS = [
  { mode: "matrix", label: "四象限", icon: Grid2x2 },
  { mode: "board", label: "看板", icon: Columns4 },
] as const;

export function useMatrixLayout() {
  const { getPref } = usePreferences();
  // Falls back to the matrix for a preference that is unset or unknown, so one of the two buttons
  // is always marked.
  return getPref("matrixViewMode") === "board" ? "board" : "matrix";
}

export function LayoutSwitch() {
  const { setPref } = usePreferences();
  const current = useMatrixLayout();
  return (
    <fieldset aria-label="选择四象限显示模式" className="flex shrink-0 rounded-md bg-hover p-0.5">
      {LAYOUTS.map(({ mode, label, icon: Icon }) => (
        <button
          key={mode}
          type="button"
          aria-pressed={mode === current}
          className={classes(
            "flex h-7 items-center gap-1.5 whitespace-nowrap rounded-sm px-2.5 text-sm transition-colors max-md:h-11",
            mode === current ? "bg-raised text-ink shadow-xs" : "text-muted hover:text-ink",
          )}
          onClick={() => setPref("matrixViewMode", mode)}
        >
          <Icon size={14} strokeWidth={1.75} aria-hidden="true" />
          {label}
        </button>
      ))}
    </fieldset>
  );
}
