import { addMinutes } from "date-fns";
import { AlarmClock, Check, X } from "lucide-react";
import { useAction } from "@/core/async";
import { usePreferences } from "@/core/preferences";
import { Button, IconButton, useToast } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { readSnoozes, snoozed } from "./due-reminders";

const SNOOZE_MINUTES = 10;
const KEY = "todoSnoozedReminders";

/** The tasks that have reminded and wait for an answer. */
export default function ReminderCards() {
  const cards = useTasks((state) => state.reminderCards);
  if (cards.length === 0) return null;
  return (
    <section
      aria-label="到期提醒"
      className="mt-1 mb-3 rounded-lg border border-line bg-accent-soft max-md:mx-3 max-md:mt-3"
    >
      <h2 className="flex h-9 items-center gap-2 px-3 font-medium text-accent text-sm">
        <AlarmClock size={15} aria-hidden="true" />
        到期提醒
        <span className="tabular-nums">{cards.length}</span>
      </h2>
      <ul className="px-1.5 pb-1.5">
        {cards.map((card) => (
          <ReminderCard key={card.id} {...card} />
        ))}
      </ul>
    </section>
  );
}

function ReminderCard({ id, title }: { id: number; title: string }) {
  const store = useTasksStore();
  const toast = useToast();
  const { getPref, setPref } = usePreferences();
  const { run, isBusy } = useAction();
  const dismiss = () =>
    store.setState(({ reminderCards }) => ({
      reminderCards: reminderCards.filter((card) => card.id !== id),
    }));

  async function complete() {
    // The task may have been ticked off elsewhere since.
    if (store.getState().todosById.get(id)?.completed === false) await store.toggleTodoCompleted(id);
    dismiss();
  }

  function snooze() {
    const until = addMinutes(new Date(), SNOOZE_MINUTES);
    setPref(KEY, JSON.stringify(snoozed(readSnoozes(getPref(KEY, "{}")), id, until)));
    dismiss();
    toast.success(`已稍后 ${SNOOZE_MINUTES} 分钟提醒`);
  }

  return (
    <li className="mt-1 flex items-center gap-1 rounded-md bg-raised py-1 pr-1 pl-1.5 max-md:flex-wrap">
      <button
        type="button"
        title={title}
        className="min-h-7 min-w-0 flex-1 truncate rounded-sm px-1.5 text-left hover:text-accent max-md:min-h-11 max-md:basis-full"
        onClick={() => store.openTodo(id)}
      >
        {title}
      </button>
      <Button kind="quiet" size="sm" icon={<Check size={14} />} busy={isBusy} onClick={() => run(complete)}>
        完成
      </Button>
      <Button kind="quiet" size="sm" onClick={snooze}>
        稍后10分钟
      </Button>
      <IconButton size="sm" label="关闭提醒" className="max-md:ml-auto" onClick={dismiss}>
        <X size={14} />
      </IconButton>
    </li>
  );
}
