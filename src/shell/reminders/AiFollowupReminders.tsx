/*
 * Polls for follow-ups that are due, keeps them in local state and shows them as cards, with a
 * system notification for each one that arrives. A card leaves the list when it is closed, handed
 * to the assistant or marked complete. Only completing it tells the server from here; closing it
 * just removes it from this list.
 */
import type { AiFollowup } from "common/agent-runs";
import { Check, Sparkles, X } from "lucide-react";
import { useState } from "react";
import { api } from "@/core/api";
import { useAction, usePolling } from "@/core/async";
import { showNotification } from "@/core/host";
import { askAssistant } from "@/core/navigation";
import { Button, IconButton, useToast } from "@/core/ui";
import { ReminderCard } from "./ReminderCard";

const SHOWN = 3;

/** What is shown already keeps its place and takes the news. */
function mergeFollowups(shown: AiFollowup[], claimed: AiFollowup[]): AiFollowup[] {
  // The same array tells React that nothing changed, so an empty answer does not replace the
  // state.
  if (claimed.length === 0) return shown;
  // A `Map` keeps the place of a key's first entry but takes its last value. Shown 1, 2 with
  // claimed 2, 3 gives 1, 2, 3, where 2 is the newer object.
  const byId = new Map([...shown, ...claimed].map((followup) => [followup.id, followup]));
  return [...byId.values()];
}

/** What the assistant promised to come back to and is now due. */
export function AiFollowupReminders() {
  const [followups, setFollowups] = useState<AiFollowup[]>([]);
  const { run, busyWith: completing } = useAction("跟进状态更新失败");
  const toast = useToast();

  const remove = (id: AiFollowup["id"]) =>
    setFollowups((shown) => shown.filter((followup) => followup.id !== id));

  // Serves both the card's button and the notification. It does not mark the follow-up as
  // complete.
  function goOn({ id, title }: AiFollowup) {
    askAssistant(`请继续处理跟进事项 #${id}「${title}」。先检查当前状态，再告诉我下一步。`);
    remove(id);
  }

  usePolling({
    firstAfterMs: 6000,
    everyMs: 30_000,
    whileHidden: true,
    ask: api.ai.claimDueFollowups,
    take(claimed) {
      setFollowups((shown) => mergeFollowups(shown, claimed));
      for (const followup of claimed) {
        showNotification({
          title: "AI 跟进提醒",
          body: "你有一项到期的 AI 跟进，打开 Brenlow 查看。",
          tag: `ai-followup-${followup.id}`,
          // This may run long after the render that made it. That works because `remove` filters
          // the list as it is then, not the one captured here.
          onOpen: () => goOn(followup),
        });
      }
    },
  });

  const complete = (id: AiFollowup["id"]) =>
    run(async () => {
      // The card goes only after the server has agreed. A failed call skips both the removal and
      // the toast, so the card stays for another try.
      await api.ai.completeFollowup(id);
      remove(id);
      toast.success("跟进事项已完成");
    }, id);

  if (followups.length === 0) return null;
  return (
    <aside
      aria-label="到期的 AI 跟进"
      aria-live="polite"
      className="pointer-events-auto flex w-95 max-w-full flex-col gap-2"
    >
      {followups.slice(0, SHOWN).map((followup) => (
        <ReminderCard
          key={followup.id}
          icon={Sparkles}
          label="AI 跟进已到期"
          title={followup.title}
          details={
            followup.note && <p className="wrap-anywhere line-clamp-2 text-muted text-sm">{followup.note}</p>
          }
          corner={
            <IconButton
              size="sm"
              label={`关闭提醒：${followup.title}`}
              title="关闭提醒"
              className="-mt-1 -mr-1"
              onClick={() => remove(followup.id)}
            >
              <X size={14} />
            </IconButton>
          }
        >
          <Button
            className="flex-1"
            icon={<Check size={14} />}
            busy={completing === followup.id}
            disabled={completing !== undefined}
            onClick={() => complete(followup.id)}
          >
            标记完成
          </Button>
          <Button kind="quiet" className="flex-1" onClick={() => goOn(followup)}>
            继续处理
          </Button>
        </ReminderCard>
      ))}
      {followups.length > SHOWN && (
        <p className="rounded-xl border border-line bg-raised px-3 py-2 text-center text-muted text-sm shadow-floating">
          另有 {followups.length - SHOWN} 项，可在 AI 助手中查看
        </p>
      )}
    </aside>
  );
}
