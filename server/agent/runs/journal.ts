import { type AgentRunChange, type AgentRunEvent, runAfter } from "common/agent";
import type { Backend } from "../../core/backend";
import { notFound } from "../../core/http";
import type { ModelMessage, ToolCall } from "../../models";
import { createRunSignatures, isSigned } from "../audit";
import { EVENT, MESSAGE, RUN, type StoredEvent, type StoredRun, showRun } from "../records";
import { liveOf } from "./live";

export type Journal = ReturnType<typeof createJournal>;

/** Everything that is stored of one run: its record, its events and its messages. */
export function createJournal(backend: Backend, user: number, id: number) {
  const { data, clock } = backend;
  const runs = data.collection(RUN);
  const events = data.bulky(EVENT);
  const messages = data.bulky(MESSAGE);
  const { followers } = liveOf(backend);
  const signatures = createRunSignatures(backend);

  function run(): StoredRun {
    const found = runs.get(user, id);
    if (!found) throw notFound("这次回复不存在");
    return found;
  }

  const { threadId } = run().shown;

  const showEvent = ({ change, sequence, createdAt }: StoredEvent): AgentRunEvent => ({
    ...change,
    sequence,
    threadId,
    runId: `${id}`,
    createdAt,
  });

  const said = () => messages.page(user, id).map(({ message }) => message);

  return {
    user,
    id,
    run,
    locate: () => runs.get(user, id),
    update: (patch: Partial<Omit<StoredRun, "id" | "revision">>) => runs.update(user, id, patch),
    /** For the item that comes next. */
    newItemId: () => `${id}-${run().shown.items.length}`,

    /** Stores an event and folds it into the run. The event with the id `replacing` goes; gives the new one's id. */
    emit: (change: AgentRunChange, replacing?: number) =>
      data.transaction(() => {
        const before = run();
        const createdAt = clock.now().toISOString();
        const signature = isSigned(change)
          ? signatures.after(before.signature, user, id, { change, createdAt })
          : undefined;
        // Appended before the other is removed, or it would get that one's sequence.
        const event = events.append(user, id, { change, createdAt, signature });
        if (replacing) events.remove(user, replacing);
        const { id: _id, ...shown } = runAfter(showRun(before), showEvent(event));
        runs.update(user, id, { shown, updatedAt: createdAt, signature: signature ?? before.signature });
        // They read on only after the transaction, which has no pause.
        for (const follower of followers) if (follower.run === id) follower.wake();
        return event.id;
      }),
    eventsAfter: (after: number) => events.page(user, id, { after }).map(showEvent),
    watch(wake: () => void) {
      const follower = { user, run: id, wake };
      followers.add(follower);
      return () => void followers.delete(follower);
    },

    said,
    say: (message: ModelMessage) => void messages.append(user, id, { message }),
    /** The calls that have no result yet. Counted by place, since some providers use an id again. */
    openCalls(): ToolCall[] {
      const all = said();
      const place = all.findLastIndex(({ role }) => role === "assistant");
      const last = all[place];
      return last?.role === "assistant" ? (last.tool_calls ?? []).slice(all.length - 1 - place) : [];
    },
  };
}
