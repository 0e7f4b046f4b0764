import { isRecord, isText, parseJson } from "common/json";
import { newId } from "common/new-id";
import { createStore } from "zustand/vanilla";
import { createKeeper, guardUnload } from "@/core/saving";
import { localStore, onOtherTabWrite, TYPED } from "@/core/storage";

interface DraftState {
  text: string;
  /** A message whose answer is awaited, or never came. The server takes what comes under its key only once. */
  sent?: { key: string; text: string };
  /** Without an answer the words of `sent` stand in the text again. */
  isPending?: boolean;
}

/** The place of a draft that begins a conversation. */
export const newDraftPlace = (projectId: string | null) => `new:${projectId ?? "personal"}`;
export const draftPlaceOf = (threadId: string) => `thread:${threadId}`;

const joined = (...texts: string[]) => texts.filter(Boolean).join("\n");

const givenBack = ({ text, sent }: DraftState): DraftState => ({
  text: joined(sent?.text ?? "", text),
  sent,
});

function withoutSent({ text, sent }: DraftState): DraftState {
  const words = sent?.text ?? "";
  if (text === words) return { text: "" };
  return { text: words && text.startsWith(`${words}\n`) ? text.slice(words.length + 1) : text };
}

const isDraft = (value: unknown): value is Record<string, unknown> & DraftState =>
  isRecord(value) &&
  isText(value.text) &&
  (value.sent === undefined || (isRecord(value.sent) && isText(value.sent.key) && isText(value.sent.text)));

export type Draft = ReturnType<typeof createDraft>;

/** The messages whose answers are awaited. */
const underWay = new Set<Promise<unknown>>();

/** Ends with the messages that are on their way now; none when there are none. */
export const messagesUnderWay = () => (underWay.size > 0 ? Promise.allSettled(underWay) : undefined);

/** What was typed in one place. It waits there for its user, and all tabs show the same. */
function createDraft(storageKey: string) {
  const read = () => localStore.readJson(storageKey, isDraft);
  const store = createStore<DraftState>(() => read() ?? { text: "" });
  const { getState } = store;
  let isStored = true;
  let isFromHere = false;
  let endOfWord: Promise<void> | undefined;
  let endWord = () => {};

  const keeper = createKeeper(() => {
    const { text, sent } = getState().isPending ? givenBack(getState()) : getState();
    isStored = localStore.writeJson(storageKey, { text, sent }) || !text;
    // The other tabs have heard that it is empty. A key that only goes away went with a sign-out, which they survive.
    if (!text) localStore.remove(storageKey);
  });
  // Once its page has been left. Until then the composer asks.
  guardUnload(() => isFromHere && (!isStored || read() !== null));

  // Else this tab would bring back what another one has sent or given up.
  onOtherTabWrite(async ({ key, newValue }) => {
    const written = parseJson(newValue);
    if (key !== storageKey || !isDraft(written)) return;
    await endOfWord;
    // The word that has just ended is stored by now, and holds.
    keeper.flush();
    const latest = read() ?? written;
    const { sent, isPending } = getState();
    isFromHere = false;
    store.setState(isPending ? { ...withoutSent(latest), sent, isPending } : latest, true);
  });

  function change(next: DraftState) {
    store.setState(next, true);
    keeper.storeAfterKey(next.text.length);
  }

  return {
    ...store,
    flush: keeper.flush,
    /** False when somebody has gone on with the text in another tab, or left it there on an earlier visit. */
    isFromHere: () => isFromHere,
    /** Who empties the field has given up the message in it: the same words later are another one. */
    type(text: string) {
      isFromHere = true;
      change(text || getState().isPending ? { ...getState(), text } : { text });
    },
    add(text: string) {
      isFromHere = true;
      change({ ...getState(), text: joined(getState().text, text) });
    },
    /** Forgets what a sign-out has taken out of the storage. */
    reread() {
      if (isStored && !getState().isPending) store.setState(read() ?? { text: "" }, true);
    },

    beginWord() {
      endOfWord = new Promise((resolve) => {
        endWord = resolve;
      });
    },
    endWord: () => endWord(),
    /** An input method loses the word that it is writing when somebody else changes the text or takes the field away. */
    wordEnded: () => endOfWord,

    /** The field is free for the next text at once. What fails comes back above that. */
    send<Answer>(deliver: (text: string, key: string) => Promise<Answer>): Promise<Answer> {
      const { text, sent: before } = getState();
      const words = text.trim();
      const sent = before?.text === words ? before : { key: newId(), text: words };
      change({ text: "", sent, isPending: true });
      async function end() {
        try {
          const answer = await deliver(sent.text, sent.key);
          change({ text: getState().text });
          return answer;
        } catch (failure) {
          await endOfWord;
          change(givenBack(getState()));
          throw failure;
        } finally {
          underWay.delete(ended);
        }
      }
      const ended: Promise<Answer> = end();
      underWay.add(ended);
      return ended;
    },
    /** For a message without an answer that has arrived after all. */
    async settle() {
      await endOfWord;
      change(withoutSent(getState()));
    },
  };
}

/** By their keys in the storage. They outlast their page: a message may fail when that has been left. */
const drafts = new Map<string, Draft>();

/** The drafts of one user: one for each conversation, and for new ones. */
export function createDrafts(userId: number | undefined) {
  for (const draft of drafts.values()) draft.reread();
  return function draftOf(place: string) {
    const storageKey = `${TYPED}${userId}:agent:${place}`;
    const draft = drafts.get(storageKey) ?? createDraft(storageKey);
    drafts.set(storageKey, draft);
    return draft;
  };
}
