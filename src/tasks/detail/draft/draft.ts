import { createStore } from "zustand/vanilla";
import { ApiError } from "@/core/api";

export type SaveState = "saved" | "dirty" | "saving" | "error";

interface DraftKind<Entity, Form> {
  formOf(record: Entity): Form;
  /** The form as it comes back when it was saved. */
  afterSaving(form: Form, record: Entity): Form;
  /** Sends the form that was filled from the record. Rejects when it was not taken. */
  send(form: Form, record: Entity): Promise<unknown>;
  /** Milliseconds without an edit after which the form saves itself. Otherwise only `save` does. */
  pause?: number;
}

export interface DraftState<Form> {
  form: Form;
  saveState: SaveState;
}

/** A record that keeps changing elsewhere is left to the user after this many attempts. */
const MOST_CONFLICTS = 4;

/** Whether a save came too late, for the record is no more. */
export const isGone = (error: unknown) => error instanceof ApiError && error.status === 404;

const conflictingRecord = (error: unknown) =>
  error instanceof ApiError && error.status === 409 ? error.current : undefined;

/**
 * A record while it is being edited in place. Nothing that was typed gets lost: newer records are merged in field by
 * field, one save at a time is under way, and what was typed during it is sent after it.
 */
export function openDraft<Entity, Form extends { title: string }>(
  record: Entity,
  kind: DraftKind<Entity, Form>,
) {
  /** What the server is known to have, in the words of this form. */
  let saved = kind.formOf(record);
  /** What is on its way to the server. */
  let sent: Form | undefined;
  let running: Promise<void> | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isWanted = false;
  const store = createStore<DraftState<Form>>(() => ({ form: saved, saveState: "saved" }));
  const { getState, setState } = store;

  const fields = Object.keys(saved) as (keyof Form)[];
  const hasNews = () => fields.some((field) => getState().form[field] !== (sent ?? saved)[field]);
  const hasTitle = () => getState().form.title.trim() !== "";

  function stopWaiting() {
    clearTimeout(timer);
    timer = undefined;
  }

  function plan() {
    stopWaiting();
    if (hasNews()) {
      if (!hasTitle()) return;
      setState({ saveState: "dirty" });
      if (kind.pause !== undefined) timer = setTimeout(() => save().catch(() => {}), kind.pause);
    } else if (!running) {
      setState({ saveState: "saved" });
    }
  }

  /** Takes over what was changed elsewhere. Fields that still have a value from here stay as they are. */
  function receive(news: Entity) {
    if (news === record) return;
    record = news;
    const incoming = kind.formOf(news);
    const form = { ...getState().form };
    const known = { ...saved };
    const versions = [form, sent, saved].flatMap((version) =>
      version ? [{ version, settled: kind.afterSaving(version, news) }] : [],
    );
    for (const field of fields) {
      const own = versions.find(({ settled }) => settled[field] === incoming[field]);
      if (own) known[field] = own.version[field];
      else {
        form[field] = known[field] = incoming[field];
        if (sent) sent = { ...sent, [field]: incoming[field] };
      }
    }
    saved = known;
    if (fields.some((field) => form[field] !== getState().form[field])) setState({ form });
    if (!running && timer === undefined) plan();
  }

  async function sendOnce() {
    sent = getState().form;
    setState({ saveState: "saving" });
    try {
      await kind.send(sent, record);
      saved = sent;
    } finally {
      sent = undefined;
    }
  }

  async function sendAll() {
    for (let conflicts = 0; isWanted && hasTitle(); ) {
      isWanted = false;
      try {
        await sendOnce();
      } catch (error) {
        const current = conflictingRecord(error);
        if (current && conflicts < MOST_CONFLICTS) {
          conflicts++;
          receive(current as Entity);
          isWanted = hasNews();
        } else if (!isWanted) {
          setState({ saveState: timer === undefined ? "error" : "dirty" });
          throw error;
        }
      }
    }
    setState({ saveState: hasNews() ? "dirty" : "saved" });
  }

  /** Saves at once. Resolves when the server has everything, rejects when it refuses. */
  function save({ evenUnchanged = false } = {}): Promise<void> {
    stopWaiting();
    if (hasTitle() && (hasNews() || (evenUnchanged && !running))) isWanted = true;
    if (isWanted && !running) {
      running = sendAll().finally(() => {
        running = undefined;
      });
    }
    return running ?? Promise.resolve();
  }

  return {
    getState,
    getInitialState: getState,
    subscribe: store.subscribe,
    receive,
    save,
    hasTitle,
    isSaved: () => !running && !hasNews(),
    edit(change: Partial<Form>) {
      setState(({ form }) => ({ form: { ...form, ...change } }));
      plan();
    },
    /** Saves what is left once nobody looks at the form any more. */
    leave() {
      if (!hasTitle()) setState(({ form }) => ({ form: { ...form, title: saved.title } }));
      return save();
    },
  };
}
