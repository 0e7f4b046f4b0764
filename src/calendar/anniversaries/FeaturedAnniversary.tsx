import type { Anniversary } from "common/anniversaries";
import { lunarLabelOfDate } from "common/lunar";
import { Button } from "@/core/ui";
import { Countdown } from "./Countdown";
import { categoryOf, withDots } from "./labels";
import type { TimedAnniversary } from "./listing";

export function FeaturedAnniversary({
  timed,
  open,
}: {
  timed: TimedAnniversary;
  open(record: Anniversary): void;
}) {
  const { record, days, nextDate, years } = timed;
  return (
    <section
      aria-label="最近的纪念日"
      className="flex items-center justify-between gap-4 rounded-xl bg-accent-soft p-4 md:px-8 md:py-6"
    >
      <div className="flex min-w-0 flex-col items-start gap-1">
        <p className="text-accent text-sm">{days === 0 ? "今天，值得好好纪念" : "下一份期待"}</p>
        <h2 className="wrap-anywhere font-semibold text-xl">
          {categoryOf(record).emoji} {record.title}
        </h2>
        <p className="text-muted text-sm">
          {record.calendar_type === "lunar" && `${lunarLabelOfDate(record, nextDate)} · 公历 `}
          {withDots(nextDate)}
          {years > 0 && ` · ${years} 周年`}
        </p>
        <Button className="mt-2 print:hidden" onClick={() => open(record)}>
          看看这个日子<span aria-hidden>↗</span>
        </Button>
      </div>
      <Countdown days={days} large />
    </section>
  );
}
