import type { AgentThread } from "common/agent";
import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { useStore } from "zustand";
import { rememberVisit } from "../rules/address";
import { hasMessage } from "../rules/threads";
import { useAgentState, useAgentStore } from "../state/store";
import { type Draft, draftPlaceOf } from "./createDrafts";

/** Leads on to the conversation that a message has begun. The function it gives does so unless the user has gone elsewhere. */
export function useStartedConversation(
  draft: Draft,
  field: RefObject<HTMLTextAreaElement | null>,
  onStarted?: (thread: AgentThread) => void,
) {
  const store = useAgentStore();
  const { sent, isPending } = useStore(draft);
  const startedId = useRef("");

  useLayoutEffect(
    () => () => {
      draft.endWord();
      draft.flush();
      // What was typed while the first message was on its way goes on in the conversation that it started.
      const { text } = draft.getState();
      if (!startedId.current || !text.trim() || !draft.isFromHere()) return;
      store.draftOf(draftPlaceOf(startedId.current)).add(text);
      draft.type("");
    },
    [store, draft],
  );

  async function goOnTo(thread: AgentThread, isStillHere = rememberVisit()) {
    await draft.wordEnded();
    if (!onStarted || !field.current || !isStillHere()) return;
    startedId.current = thread.id;
    onStarted(thread);
  }

  // The answer to a message may have been lost with a reload, or without a network.
  const arrivedIn = useAgentState(({ threads }) =>
    sent && !isPending ? threads.find((thread) => hasMessage(thread, sent.key))?.id : undefined,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each message
  useEffect(() => {
    const thread = store.state.getState().threads.find(({ id }) => id === arrivedIn);
    if (thread) void draft.settle().then(() => goOnTo(thread));
  }, [arrivedIn]);

  return goOnTo;
}
