import type { Anniversary } from "common/anniversaries";
import { formatLunarDate } from "common/lunar";
import { Bell, Pencil, Pin, Trash2 } from "lucide-react";
import { IconButton } from "@/core/ui";
import { Countdown } from "./Countdown";
import { categoryOf, withDots } from "./labels";
import type { TimedAnniversary } from "./listing";

interface CardProps {
  timed: TimedAnniversary;
  isBusy: boolean;
  togglePin(record: Anniversary): void;
  edit(record: Anniversary): void;
  remove(record: Anniversary): void;
}

export function AnniversaryCard({ timed, isBusy, togglePin, edit, remove }: CardProps) {
  const { record, days, nextDate, elapsed } = timed;
  const { title, pinned, note, repeat_yearly, reminder_days } = record;
  const { emoji, label } = categoryOf(record);
  const isLunar = record.calendar_type === "lunar";
  return (
    <article className="flex min-w-0 break-inside-avoid flex-col gap-2 rounded-lg border border-line bg-raised p-3 md:p-4">
      <div className="-mt-1 -mr-2 flex items-center max-md:[&>button]:w-9 print:[&>button]:hidden">
        <span className="flex-1 text-xl">{emoji}</span>
        <IconButton
          label={`${pinned ? "取消置顶" : "置顶"}：${title}`}
          active={pinned === 1}
          disabled={isBusy}
          onClick={() => togglePin(record)}
        >
          <Pin size={15} />
        </IconButton>
        <IconButton label={`编辑：${title}`} onClick={() => edit(record)}>
          <Pencil size={15} />
        </IconButton>
        <IconButton label={`删除：${title}`} onClick={() => remove(record)}>
          <Trash2 size={15} />
        </IconButton>
      </div>
      <div className="text-muted text-xs">
        <h3 className="wrap-anywhere font-medium text-ink text-lg">{title}</h3>
        <p className="flex flex-wrap gap-x-2">
          <span>{isLunar ? formatLunarDate(record, true) : withDots(record.date)}</span>
          <span>{repeat_yearly ? (isLunar ? "按农历每年重复" : "每年重复") : "不重复"}</span>
        </p>
        {isLunar && <p>{`${days >= 0 ? "下次公历" : "公历"} ${withDots(nextDate)}`}</p>}
      </div>
      <Countdown days={days} />
      {elapsed > 0 && repeat_yearly === 1 && (
        <p className="text-faint text-xs">从那天起，已经 {elapsed.toLocaleString()} 天</p>
      )}
      {note && <p className="wrap-anywhere line-clamp-2 whitespace-pre-line text-muted text-sm">{note}</p>}
      <footer className="mt-auto flex justify-between border-line border-t pt-2 text-faint text-xs">
        {label}
        {reminder_days >= 0 && (
          <span className="flex items-center gap-1">
            <Bell size={12} />
            {reminder_days === 0 ? "当天提醒" : `提前 ${reminder_days} 天`}
          </span>
        )}
      </footer>
    </article>
  );
}
