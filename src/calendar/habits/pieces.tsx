import type { Habit } from "common/habits";

export const HabitBadge = ({ icon, color }: Pick<Habit, "icon" | "color">) => (
  <span
    aria-hidden
    className="flex size-10 shrink-0 items-center justify-center rounded-lg text-xl"
    style={{ color, background: `${color}18` }}
  >
    {icon}
  </span>
);

export const Figure = ({ value, unit, caption }: { value: number; unit: string; caption: string }) => (
  <div className="min-w-0 flex-1 whitespace-nowrap text-faint text-xs">
    <p>
      <strong className="font-semibold text-2xl text-ink tabular-nums">{value}</strong> {unit}
    </p>
    <p>{caption}</p>
  </div>
);
