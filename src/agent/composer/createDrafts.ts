import { isRecord, isText } from "common/json";
import { newId } from "common/new-id";
import { createStore } from "zustand/vanilla";
import { createKeeper } from "@/core/saving";
import { sessionStore, TYPED } from "@/core/storage";

interface DraftState {
  text: string;
  /** A message whose answer is awaited, or never came. The server takes what comes under its key only once. */
  sent?: { key: string; text: string };
  /** Without an answer the words of `sent` stand in the text again. */
  isPending?: boolean;
}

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

/** What was typed in one place. It waits in the tab's storage while its user is elsewhere. */
function createDraft(storageKey: string) {
  const store = createStore<DraftState>(() => sessionStore.readJson(storageKey, isDraft) ?? { text: "" });
  const { getState } = store;
  const keeper = createKeeper(() => {
    const { text, sent } = getState().isPending ? givenBack(getState()) : getState();
    sessionStore.writeJson(storageKey, text ? { text, sent } : null);
  });
  let endOfWord: Promise<void> | undefined;
  let endWord = () => {};

  function change(next: DraftState) {
    store.setState(next, true);
    keeper.storeAfterKey(next.text.length);
  }

  const draft = {
    ...store,
    flush: keeper.flush,
    /** Whether this tab still has it, and no other place. */
    isKept: () => sessionStore.read(storageKey) !== null,
    /** Who empties the field has given up the message in it: the same words later are another one. */
    type: (text: string) => change(text || getState().isPending ? { ...getState(), text } : { text }),
    add: (text: string) => change({ ...getState(), text: joined(getState().text, text) }),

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
          underWay.delete(storageKey);
        }
      }
      const ended = end();
      underWay.set(storageKey, { draft, ended });
      return ended;
    },
    /** For a message without an answer that has arrived after all. */
    async settle() {
      await endOfWord;
      change(withoutSent(getState()));
    },
  };
  return draft;
}

/** A message may fail when its page has been left, and its words then belong into the same draft. */
const underWay = new Map<string, { draft: Draft; ended: Promise<unknown> }>();

/** Ends with the messages that are on their way now; none when there are none. */
export const messagesUnderWay = () =>
  underWay.size > 0 ? Promise.allSettled([...underWay.values()].map(({ ended }) => ended)) : undefined;

/** The drafts of one visit to the page: one for each conversation, and for new ones. */
export function createDrafts(userId: number | undefined) {
  const opened = new Map<string, Draft>();
  return function draftOf(place: string) {
    const storageKey = `${TYPED}agent:${userId}:${place}`;
    const draft = opened.get(place) ?? underWay.get(storageKey)?.draft ?? createDraft(storageKey);
    opened.set(place, draft);
    return draft;
  };
}
