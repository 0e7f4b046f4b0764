import { createStore } from "zustand/vanilla";
import { ApiError } from "@/core/api";
import { createSaver } from "@/core/saving";
import { joinTexts, keepTexts, readKeptTexts, TEXT_FIELDS, type Texts, textsOf } from "./kept-texts";

export type SaveState = "saved" | "dirty" | "saving" | "error";

interface DraftKind<Entity, Form> {
  formOf(record: Entity): Form;
  /** The form as it comes back when it was saved. */
  afterSaving(form: Form, record: Entity): Form;
  /** Sends the form that was filled from the record. Rejects when it was not taken. */
  send(form: Form, record: Entity): Promise<unknown>;
  /** The record as the page has it now. One that is no longer shown hears of no change. */
  latest?(record: Entity): Entity | undefined;
  /** Where unsaved texts are kept. */
  storageKey(record: Entity): string;
  /** Milliseconds without an edit after which the form saves itself. Otherwise only `save` does. */
  pause?: number;
}

export interface DraftState<Form> {
  form: Form;
  saveState: SaveState;
  /** Texts that had to give way to another version. They wait for the user's choice. */
  setAside: Partial<Texts>;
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
export function createDraft<Entity, Form extends Texts>(record: Entity, kind: DraftKind<Entity, Form>) {
  /** What the server is known to have, in the words of this form. */
  let saved = kind.formOf(record);
  /** What is on its way to the server. */
  let sent: Form | undefined;
  const saver = createSaver<void>(() => save().catch(() => {}));
  const store = createStore<DraftState<Form>>(() => ({ form: saved, saveState: "saved", setAside: {} }));
  const { getState, setState } = store;

  const fields = Object.keys(saved) as (keyof Form)[];
  const hasNews = () => fields.some((field) => getState().form[field] !== (sent ?? saved)[field]);
  const hasTitle = () => getState().form.title.trim() !== "";

  const isUndecided = () => TEXT_FIELDS.some((field) => getState().setAside[field]);

  function plan() {
    saver.stopPause();
    if (hasNews()) {
      if (!hasTitle()) return;
      setState({ saveState: "dirty" });
      if (kind.pause !== undefined) saver.saveAfter(kind.pause);
    } else if (!saver.isRunning()) {
      setState({ saveState: "saved" });
    }
  }

  function setAside(field: keyof Texts, text: string) {
    if (!text.trim()) return;
    setState(({ setAside }) => ({
      setAside: { ...setAside, [field]: joinTexts(field, setAside[field], text) },
    }));
  }

  /**
   * Takes over what was changed elsewhere. Fields that still have a value from here stay as they are, and unsaved
   * text in a field that both sides changed is set aside.
   */
  function merge() {
    const incoming = kind.formOf(record);
    const typed = getState().form;
    const form = { ...typed };
    const known = { ...saved };
    const versions = [typed, sent, saved].flatMap((version) =>
      version ? [{ version, settled: kind.afterSaving(version, record) }] : [],
    );
    for (const field of fields) {
      const own = versions.find(({ settled }) => settled[field] === incoming[field]);
      if (own) known[field] = own.version[field];
      else {
        form[field] = known[field] = incoming[field];
        if (sent) sent = { ...sent, [field]: incoming[field] };
      }
    }
    const displaced = TEXT_FIELDS.filter((field) => ![form[field], saved[field]].includes(typed[field]));
    saved = known;
    if (fields.some((field) => form[field] !== typed[field])) setState({ form });
    for (const field of displaced) setAside(field, typed[field]);
  }

  function receive(news: Entity) {
    if (news === record) return;
    // A task made without a network changes its id.
    if (kind.storageKey(news) !== kind.storageKey(record)) keepTexts(kind.storageKey(record), null);
    record = news;
    merge();
    keep();
    if (!saver.isRunning() && !saver.isPausing()) plan();
  }

  const catchUp = () => receive(kind.latest?.(record) ?? record);

  function keep() {
    const { form, setAside } = getState();
    const isOnlyHere = TEXT_FIELDS.some((field) => form[field] !== saved[field]) || isUndecided();
    const texts = { typed: textsOf(form), saved: textsOf(saved), sent: sent && textsOf(sent), setAside };
    keepTexts(kind.storageKey(record), isOnlyHere ? texts : null);
  }

  const kept = readKeptTexts(kind.storageKey(record));
  if (kept) {
    setState({ form: { ...saved, ...kept.typed }, setAside: kept.setAside });
    sent = kept.sent && { ...saved, ...kept.sent };
    saved = { ...saved, ...kept.saved };
    merge();
    sent = undefined;
    keep();
  }
  store.subscribe(keep);

  function edit(change: Partial<Form>) {
    setState(({ form }) => ({ form: { ...form, ...change } }));
    plan();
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
    // The record may have changed while this save stood in line, and the form would bring the old values back.
    catchUp();
    for (let conflicts = 0, isWanted = true; isWanted && hasTitle(); ) {
      isWanted = false;
      try {
        await sendOnce();
      } catch (error) {
        const current = conflictingRecord(error);
        if (current && conflicts < MOST_CONFLICTS) {
          conflicts++;
          receive(current as Entity);
          isWanted = hasNews() && !saver.hasNext();
        } else {
          if (!saver.hasNext()) setState({ saveState: saver.isPausing() ? "dirty" : "error" });
          throw error;
        }
      }
    }
    if (!saver.hasNext()) setState({ saveState: hasNews() ? "dirty" : "saved" });
  }

  /** Saves at once. Resolves when the server has everything, rejects when it refuses. */
  function save({ evenUnchanged = false } = {}): Promise<void> {
    catchUp();
    saver.stopPause();
    if (hasTitle() && (hasNews() || (evenUnchanged && !saver.isRunning()))) saver.inTurn(sendAll);
    return saver.outcome();
  }

  return {
    getState,
    getInitialState: getState,
    subscribe: store.subscribe,
    receive,
    save,
    /** Saves at once, where a failure is told by the state alone. */
    flush: (options?: { evenUnchanged: boolean }) => void save(options).catch(() => {}),
    hasTitle,
    isUndecided,
    isSaved: () => !saver.isRunning() && !hasNews() && !isUndecided(),
    edit,
    setAside,
    /** Ends the wait of a text that was set aside. The field gets what the user chose. */
    settle(field: keyof Texts, text: string) {
      setState(({ setAside: { [field]: _, ...others } }) => ({ setAside: others }));
      edit({ [field]: text } as Partial<Form>);
      return save();
    },
    /** Saves what is left once nobody looks at the form any more. */
    leave() {
      if (!hasTitle()) setState(({ form }) => ({ form: { ...form, title: saved.title } }));
      return save();
    },
  };
}

export type Draft<Entity, Form extends Texts> = ReturnType<typeof createDraft<Entity, Form>>;
