/*
 * Draws the messages of a conversation without redrawing the whole list for each streamed word.
 * The list is grouped from an outline of the runs, which stays the same array while only the
 * content of the last run grows. The turn that ends in this last run reads it from the store by
 * itself and puts it into its group. The memoised turn then compares runs by identity, so the
 * store must replace a changed run and not alter it in place.
 */
import { type AgentRun, isRunBusy } from "common/agent";
import { type ComponentProps, memo, useRef, useSyncExternalStore } from "react";
import { LoadingState } from "@/core/ui";
import { groupRunVersions } from "../rules/threads";
import { useAgentState, useAgentStore } from "../state/store";
import { ConversationTurn } from "./ConversationTurn";

/** A streamed word redraws its own turn alone. */
const Turn = memo(
  ConversationTurn,
  (a, b) =>
    a.number === b.number &&
    a.last === b.last &&
    a.busy === b.busy &&
    a.group.versions.length === b.group.versions.length &&
    a.group.versions.every((run, place) => run === b.group.versions[place]),
);

/**
 * Earlier runs must be identical, while the last may differ as long as its id and status stay. A
 * change from running to completed thus counts as a difference, and `busy` is worked out again.
 */
const differInLastWordsOnly = (a: AgentRun[], b: AgentRun[]) =>
  a.length === b.length &&
  a.at(-1)?.id === b.at(-1)?.id &&
  a.at(-1)?.status === b.at(-1)?.status &&
  a.every((run, place) => run === b[place] || place === a.length - 1);

/** The runs, but not anew for each word of the last one: `LiveTurn` follows those. None before they have been read. */
function useRunOutline(threadId: string) {
  // The array handed out last, kept so that the selector can return the same reference while only
  // words arrive.
  const held = useRef<AgentRun[]>(undefined);
  return useAgentState((state) => {
    const thread = state.threads.find(({ id }) => id === threadId);
    // A brief thread without runs counts as not yet read and gives undefined. An empty list means
    // something else: the view greets the user for it, but shows loading for undefined.
    const runs = thread?.isBrief && thread.runs.length === 0 ? undefined : thread?.runs;
    if (!runs || !held.current || !differInLastWordsOnly(held.current, runs)) held.current = runs;
    return held.current;
  });
}

/** Subscribes only while `isLive`: 200 subscriptions would each be asked at every word. */
function LiveTurn({ group, isLive, ...rest }: ComponentProps<typeof Turn> & { isLive: boolean }) {
  const { state } = useAgentStore();
  const newest = group.versions.at(-1) ?? group.original;
  // React compares snapshots by identity, so this has to return a run that exists already; an
  // object built here would look like a change each time.
  const live = useSyncExternalStore(isLive ? state.subscribe : never, () => {
    if (!isLive) return newest;
    const run = state
      .getState()
      .threads.find(({ id }) => id === newest.threadId)
      ?.runs.at(-1);
    // The store may have a newer last run before the list is drawn again. That run belongs to
    // another group or version, so the one from the props is kept.
    return run?.id === newest.id ? run : newest;
  });
  return <Turn {...rest} group={{ ...group, versions: group.versions.with(-1, live) }} />;
}
/**
 * Defined outside the component to keep its identity; a new function at each render would make
 * React subscribe again.
 */
const never = () => () => {};

export function ConversationView({ threadId }: { threadId: string }) {
  const runs = useRunOutline(threadId);
  const hasFailed = useAgentState(
    (state) => state.readingId !== threadId && !!(state.error ?? state.loadError),
  );
  if (!runs)
    return hasFailed ? null : (
      // What comes at once needs no word before it.
      <div className="m-auto transition-opacity delay-150 duration-180 starting:opacity-0">
        <LoadingState label="正在加载对话" />
      </div>
    );
  if (runs.length === 0)
    return (
      <div className="m-auto space-y-2 text-center">
        <h2 className="font-medium text-2xl">有什么可以帮忙的？</h2>
        <p className="text-muted">发一条消息，开始对话。</p>
      </div>
    );
  const groups = groupRunVersions(runs);
  const busy = runs.some(({ status }) => isRunBusy(status));
  return (
    <ol aria-label="对话消息" className="space-y-8">
      {groups.map((group, place) => {
        const last = place === groups.length - 1;
        const isLive = group.versions.at(-1) === runs.at(-1);
        return (
          <LiveTurn
            key={group.id}
            isLive={isLive}
            group={group}
            number={place + 1}
            last={last}
            busy={last && busy}
          />
        );
      })}
    </ol>
  );
}
