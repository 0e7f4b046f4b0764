/*
 * Polls once a minute, and when anniversaries change, for the reminders due on the user's local
 * date, then shows them as cards and sends notifications for those marked `notify`. A dismissal is
 * confirmed by the server first and then remembered locally, so that a poll already under way
 * cannot bring the card back. Cards and notifications both lead to the anniversaries page.
 */
import type { AnniversaryReminder } from "common/anniversaries";
import { toLocalDateText } from "common/days";
import { lunarLabelOfDate } from "common/lunar";
import { Cake, Check } from "lucide-react";
import { useRef, useState } from "react";
import { useNavigate } from "react-router";
import { anniversariesApi } from "@/core/api";
import { useAction, usePolling } from "@/core/async";
import { ANNIVERSARIES_CHANGED } from "@/core/calendar/anniversary-changes";
import { showNotification } from "@/core/host";
import { keepKnown } from "@/core/keep-known";
import { Button } from "@/core/ui";
import { ReminderCard } from "./ReminderCard";

/**
 * Limits the cards only. The rest stay in state, are counted in the last button and move up as
 * cards are dismissed.
 */
const SHOWN = 2;

/**
 * An empty lunar label is filtered out together with its separator, which leaves the plain date.
 * Otherwise the label comes first and the date follows the separator.
 */
const dateLine = (reminder: AnniversaryReminder) =>
  [lunarLabelOfDate(reminder, reminder.occurrence_date), reminder.occurrence_date]
    .filter(Boolean)
    .join(" · 公历 ");

/** Anniversaries that are near, until the user has taken note of them. */
export function AnniversaryReminders({ userId }: { userId: number }) {
  const [reminders, setReminders] = useState<AnniversaryReminder[]>([]);
  const { run, busyWith: dismissing } = useAction("确认提醒失败，请重试");
  /** An answer on its way may still hold them. */
  const dismissed = useRef(new Set<number>());
  const navigate = useNavigate();
  // The ref gets a new function on each render, so a notification opened much later still uses the
  // latest `navigate`.
  const openPage = useRef(() => {});
  openPage.current = () => navigate("/anniversaries");

  usePolling({
    key: userId,
    firstAfterMs: 4000,
    everyMs: 60_000,
    whileHidden: true,
    events: [ANNIVERSARIES_CHANGED],
    // The date is worked out anew for each request, so a tab left open past midnight asks for the
    // new day.
    ask: () => anniversariesApi.reminders(toLocalDateText(new Date())),
    take(due) {
      // Say reminder 7 is dismissed while a poll is under way: its answer may still list 7, and
      // without this filter the card would return until a later poll.
      const open = due.filter(({ reminder_id }) => !dismissed.current.has(reminder_id));
      // The list is built from the latest answer, so a reminder that is no longer due does not
      // depend on a dismissal to go.
      setReminders((shown) => keepKnown(shown, open));
      for (const { id, title, days_remaining, occurrence_date } of due.filter(({ notify }) => notify)) {
        showNotification({
          title: "纪念日提醒",
          body: `${title} · ${days_remaining === 0 ? "就是今天" : `还有 ${days_remaining} 天`}`,
          tag: `anniversary-${userId}-${id}-${occurrence_date}`,
          onOpen: () => openPage.current(),
        });
      }
    },
  });

  const dismiss = (reminderId: number) =>
    run(async () => {
      await anniversariesApi.dismiss(reminderId);
      // The id is noted only after the server call succeeds. After a failure the reminder is
      // neither hidden nor filtered from later answers, and the user can try again.
      dismissed.current.add(reminderId);
      setReminders((shown) => shown.filter(({ reminder_id }) => reminder_id !== reminderId));
    }, reminderId);

  if (reminders.length === 0) return null;
  return (
    <aside
      aria-label="纪念日提醒"
      aria-live="polite"
      className="pointer-events-auto flex w-85 min-w-full max-w-full flex-col gap-2"
    >
      {reminders.slice(0, SHOWN).map((reminder) => (
        <ReminderCard
          key={reminder.reminder_id}
          icon={Cake}
          label={
            reminder.days_remaining === 0
              ? "就是今天，记得好好庆祝"
              : `还有 ${reminder.days_remaining} 天，提前准备一份心意`
          }
          title={reminder.title}
          details={<p className="text-muted text-sm tabular-nums">{dateLine(reminder)}</p>}
        >
          <Button
            className="flex-1"
            icon={<Check size={14} />}
            disabled={dismissing !== undefined}
            onClick={() => dismiss(reminder.reminder_id)}
          >
            {dismissing === reminder.reminder_id ? "确认中…" : "知道了"}
          </Button>
          <Button kind="quiet" className="flex-1" onClick={openPage.current}>
            查看纪念日
          </Button>
        </ReminderCard>
      ))}
      {reminders.length > SHOWN && (
        <Button className="rounded-xl shadow-floating" onClick={openPage.current}>
          另有 {reminders.length - SHOWN} 个纪念日即将到来
        </Button>
      )}
    </aside>
  );
}
