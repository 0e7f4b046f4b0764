import { isRunBusy } from "common/agent";
import { memo } from "react";
import { groupRunVersions } from "../rules/threads";
import { useAgentState } from "../state/store";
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

export function ConversationView({ threadId }: { threadId: string }) {
  const runs = useAgentState((state) => state.threads.find(({ id }) => id === threadId)?.runs);
  const isComing = useAgentState((state) => state.loading && !state.error);
  if (!runs && isComing) return null;
  if (!runs?.length)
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
        return <Turn key={group.id} group={group} number={place + 1} last={last} busy={last && busy} />;
      })}
    </ol>
  );
}
