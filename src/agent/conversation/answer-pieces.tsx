/*
 * Supplies what stands around an answer: its sources, a notice for one that was cut, and the
 * process folded away behind it. Sources and process draw nothing when there is nothing to list.
 * Going on from a cut answer submits a new task to the agent store, with the context that the
 * caller gives.
 */
import type { AgentContext, AgentProjectResource, AgentRun } from "common/agent";
import { newId } from "common/new-id";
import { ArrowUpRight, ChevronDown, ChevronRight } from "lucide-react";
import { useState } from "react";
import { useAction } from "@/core/async";
import { Button, Notice } from "@/core/ui";
import { readStandingChoices } from "../composer/settings";
import { processOf } from "../rules/threads";
import { useAgentStore } from "../state/store";
import { ActivityItem } from "./ActivityItem";
import { SafeLink } from "./markdown";

export function AnswerSources({ resources = [] }: { resources?: AgentProjectResource[] }) {
  if (resources.length === 0) return null;
  // The map is keyed by type and id, so a source named twice appears once, at the place of its
  // first mention but with the data of its last: a, b, a gives a and b. Only an explicit `false`
  // marks a source as unavailable; an absent value does not.
  return (
    <ul aria-label="回答来源" className="flex flex-wrap gap-1.5">
      {[...new Map(resources.map((source) => [`${source.type}:${source.id}`, source]))].map(
        ([key, source]) => (
          <li
            key={key}
            className="max-w-full truncate rounded-full border border-line px-2.5 py-1 text-muted text-xs"
          >
            <SafeLink url={source.available === false ? "" : (source.url ?? "")}>
              {source.label || source.id}
              {source.available === false && "（来源不可用）"} <ArrowUpRight size={12} className="inline" />
            </SafeLink>
          </li>
        ),
      )}
    </ul>
  );
}

/** Below an answer that broke off at its limit. */
export function CutAnswer({
  context = {},
  canGoOn,
  busy,
}: {
  context?: AgentContext;
  canGoOn: boolean;
  busy: boolean;
}) {
  const { submitTask } = useAgentStore();
  const { run, isBusy, error } = useAction("发送失败，请重试", { inline: true });
  /** One request for the rest, however often it has to be sent. */
  const [key] = useState(newId);
  // Put together at each press, so a second try takes the standing choices of that moment, yet
  // goes out under the same key as the first.
  const askForRest = () =>
    submitTask({ ...readStandingChoices(), input: "请从断开的地方继续。", context }, key);
  return (
    <>
      <Notice
        action={
          canGoOn && (
            <Button size="sm" disabled={busy} busy={isBusy} onClick={() => run(askForRest)}>
              继续回答
            </Button>
          )
        }
      >
        回答达到了长度上限，在这里断开。
      </Notice>
      {error && <Notice tone="danger">{error}</Notice>}
    </>
  );
}

/** What lies behind an answer, closed at first. */
export function AnswerProcess({ run }: { run: AgentRun }) {
  // Belongs to this instance. The turn keys it by run, so a step to another version starts closed
  // again.
  const [isOpen, setOpen] = useState(false);
  const process = processOf(run);
  if (process.length === 0) return null;
  // The items are drawn only while open, so a long process costs no more than its button until
  // someone asks for it.
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex items-center gap-1 py-1 text-muted text-sm hover:text-ink"
      >
        查看过程 {process.length}
        {isOpen ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
      </button>
      {isOpen && (
        <div className="space-y-3 border-line border-l pl-4">
          {process.map((item) => (
            <ActivityItem key={item.id} item={item} />
          ))}
        </div>
      )}
    </>
  );
}
