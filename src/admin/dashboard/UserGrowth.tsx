/*
 * Draws new users per day as bars made of plain elements, scaled to the busiest day.
 */
import type { AdminStats } from "common/admin";
import { formatDate } from "@/core/format/dates";
import { AdminSection } from "../frames";

export function UserGrowth({ points = [] }: { points?: AdminStats["user_growth"] }) {
  // Counts of 2, 5 and 0 give heights of 40%, 100% and 0%. The 1 keeps the scale above zero when
  // all counts are 0 or there are no points. Small counts still get a bar of 4 pixels.
  const scale = Math.max(1, ...points.map(({ count }) => count));
  return (
    <AdminSection
      label="用户增长趋势"
      title="用户增长趋势"
      action={<span className="text-faint text-sm leading-6">最近 {points.length} 天</span>}
    >
      <div className="flex min-h-40 flex-1">
        {points.map(({ date, count }) => {
          // JavaScript reads a bare date as midnight in UTC, which is still the day before west of
          // Greenwich. With a time and no zone it is local midnight.
          const day = formatDate(`${date}T00:00`, "M/d");
          const words = `${day}: ${count} 人`;
          return (
            <div
              key={date}
              role="img"
              aria-label={words}
              title={words}
              className="flex flex-1 flex-col gap-1"
            >
              <div className="relative flex-1 border-line border-b">
                <div
                  className="absolute inset-x-1/5 bottom-0 rounded-t-sm bg-accent"
                  style={{ height: `${(100 * count) / scale}%`, minHeight: count > 0 ? 4 : 0 }}
                />
              </div>
              <span className="text-center text-faint text-xs tabular-nums">{day}</span>
            </div>
          );
        })}
      </div>
    </AdminSection>
  );
}
