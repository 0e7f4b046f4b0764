/*
 * Draws a thin bar filled to `percent` of its width and tells screen readers the same number.
 * Nothing clamps it, so callers must keep to the range.
 */
import { classes } from "@/core/ui";

interface ProgressBarProps {
  label: string;
  /** 0 to 100. */
  percent: number;
  /** The colour of the part that is done. */
  fill?: string;
}

export const ProgressBar = ({ label, percent, fill = "bg-accent" }: ProgressBarProps) => (
  <div
    role="progressbar"
    aria-label={label}
    aria-valuenow={percent}
    className="mt-1.5 h-1 shrink-0 overflow-hidden rounded-full bg-pressed"
  >
    <div className={classes("h-full transition-[width]", fill)} style={{ width: `${percent}%` }} />
  </div>
);
