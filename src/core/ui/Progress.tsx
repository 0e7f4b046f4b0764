import { classes } from "./classes";
import type { Tone } from "./tones";

interface ProgressProps {
  label: string;
  /** 0 to 100; none while it is not known how far the work is. */
  percent?: number;
  /** What assistive technology says instead of the percentage: "1 of 3". */
  count?: { done: number; all: number };
  tone?: Tone;
  className?: string;
}

export function Progress({ label, percent, count, tone = "accent", className }: ProgressProps) {
  const done = percent === undefined ? undefined : Math.min(100, Math.max(0, percent || 0));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={count?.done ?? done}
      aria-valuemin={0}
      aria-valuemax={count?.all ?? 100}
      data-tone={tone}
      className={classes("kit-tone kit-progress", className)}
    >
      <div
        className={classes("h-full bg-current transition-[width]", done === undefined && "animate-pulse")}
        style={{ width: `${done ?? 100}%` }}
      />
    </div>
  );
}
