import "./CalendarViewPreview.css";

const CELLS: Record<string, number> = { month: 28, week: 7, "five-day": 5, day: 1 };

/** A small picture of how a view divides the time. */
export const CalendarViewPreview = ({ mode }: { mode: string }) => (
  <span className="calendar-view-preview" data-mode={mode} aria-hidden="true">
    {Array.from({ length: CELLS[mode] ?? 3 }, (_, cell) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the cells never change places
      <i key={cell} />
    ))}
  </span>
);
