import { createStore } from "zustand/vanilla";
import { ApiError } from "@/core/api";
import { createSaver } from "@/core/saving";
import { keepTexts, readKeptTexts, TEXT_FIELDS, type Texts, textsOf } from "./kept-texts";

export type SaveState = "saved" | "dirty" | "saving" | "error";

export interface FormChange<Entity, Form> {
  form: Form;
  /** The form before the change. */
  before: Form;
  /** The newest record. A text in it that was changed here and elsewhere differs from both forms. */
  record: Entity;
}

interface DraftKind<Entity, Form> {
  formOf(record: Entity): Form;
  /** The form as it comes back when it was saved. */
  afterSaving(form: Form, record: Entity): Form;
  /** Rejects when the change was not taken. A text that was changed elsewhere too is its to look after. */
  send(change: FormChange<Entity, Form>): Promise<unknown>;
  /** Keeps a change for later where the user finds it without this form. */
  keep(change: FormChange<Entity, Form>): void;
  /** Where unsaved texts outlast a reload. */
  storageKey(record: Entity): string;
  /** Milliseconds without an edit after which the form saves itself. */
  pause: number;
}

export interface DraftState<Form> {
  form: Form;
  /** Whether the form is as a newer record has made it, and not as it was edited here. */
  isNews: boolean;
  saveState: SaveState;
}

/** Whether a save came too late, for the record is no more. */
export const isGone = (error: unknown) => error instanceof ApiError && error.status === 404;

/**
 * A record while it is being edited in place. Nothing that was typed gets lost: newer records are merged in field by
 * field, one save at a time is under way, and what was typed during it is sent after it.
 */
export function createDraft<Entity, Form extends Texts>(record: Entity, kind: DraftKind<Entity, Form>) {
  /** What the server is known to have, in the words of this form; of a text changed there too, what it had. */
  let saved = kind.formOf(record);
  /** What is on its way to the server. */
  let sent: Form | undefined;
  const saver = createSaver<void>(() => save().catch(() => {}));
  const store = createStore<DraftState<Form>>(() => ({ form: saved, isNews: false, saveState: "saved" }));
  const { getState, setState } = store;

  const fields = Object.keys(saved) as (keyof Form)[];
  const texts: readonly (keyof Form)[] = TEXT_FIELDS;
  const hasNews = () => fields.some((field) => getState().form[field] !== (sent ?? saved)[field]);
  const hasTitle = () => getState().form.title.trim() !== "";
  const change = (): FormChange<Entity, Form> => ({ form: getState().form, before: saved, record });

  function plan() {
    saver.stopPause();
    if (hasNews()) {
      if (!hasTitle()) return;
      setState({ saveState: "dirty" });
      saver.saveAfter(kind.pause);
    } else if (!saver.isRunning()) {
      setState({ saveState: "saved" });
    }
  }

  /** Takes over what was changed elsewhere. Fields that still have a value from here stay as they are. */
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
      const isUnsavedText = texts.includes(field) && typed[field] !== saved[field];
      if (own) {
        // The page may show a text ahead of the answer.
        if (!saver.isRunning()) known[field] = own.version[field];
      } else if (!isUnsavedText) {
        form[field] = known[field] = incoming[field];
        if (sent) sent = { ...sent, [field]: incoming[field] };
      }
    }
    saved = known;
    if (fields.some((field) => form[field] !== typed[field])) setState({ form, isNews: true });
  }

  function receive(news: Entity) {
    if (news === record) return;
    // A task made without a network changes its id.
    if (kind.storageKey(news) !== kind.storageKey(record)) keepTexts(kind.storageKey(record), null);
    record = news;
    merge();
    keepUnsaved();
    if (!saver.isRunning() && !saver.isPausing()) plan();
  }

  function keepUnsaved() {
    const { form } = getState();
    const isOnlyHere = TEXT_FIELDS.some((field) => form[field] !== saved[field]);
    const kept = { typed: textsOf(form), saved: textsOf(saved), sent: sent && textsOf(sent) };
    keepTexts(kind.storageKey(record), isOnlyHere ? kept : null);
  }

  const kept = readKeptTexts(kind.storageKey(record));
  if (kept) {
    setState({ form: { ...saved, ...kept.typed } });
    sent = kept.sent && { ...saved, ...kept.sent };
    saved = { ...saved, ...kept.saved };
    merge();
    sent = undefined;
    keepUnsaved();
  }
  store.subscribe(keepUnsaved);

  /** `begun` is what the user typed on from, where news may have taken its place in the form meanwhile. */
  function edit(change: Partial<Form>, begun: Partial<Form> = {}) {
    const { form } = getState();
    for (const field of fields)
      if (field in begun && begun[field] !== form[field]) saved = { ...saved, [field]: begun[field] };
    setState({ form: { ...form, ...change }, isNews: false });
    plan();
  }

  async function sendOnce() {
    sent = getState().form;
    setState({ saveState: "saving" });
    try {
      await kind.send(change());
      saved = sent;
    } finally {
      sent = undefined;
    }
  }

  async function saveForm() {
    if (!hasTitle()) return;
    try {
      await sendOnce();
    } catch (error) {
      if (!saver.hasNext()) setState({ saveState: saver.isPausing() ? "dirty" : "error" });
      throw error;
    }
    if (!saver.hasNext()) setState({ saveState: hasNews() ? "dirty" : "saved" });
  }

  /** Saves at once. Resolves when the server has everything, rejects when it refuses. */
  function save({ evenUnchanged = false } = {}): Promise<void> {
    saver.stopPause();
    if (hasTitle() && (hasNews() || (evenUnchanged && !saver.isRunning()))) saver.inTurn(saveForm);
    return saver.outcome();
  }

  /** No record goes without a title. */
  function restoreTitle() {
    if (!hasTitle()) setState(({ form }) => ({ form: { ...form, title: saved.title } }));
  }

  /** Leaves to `keep` what is neither saved nor on its way. */
  function handOver() {
    if (hasNews()) {
      restoreTitle();
      kind.keep(change());
      saved = getState().form;
      setState({ saveState: "saved" });
    }
    // Found here on a later visit, the text would pass for a newer one.
    keepTexts(kind.storageKey(record), null);
  }

  return {
    getState,
    getInitialState: getState,
    subscribe: store.subscribe,
    receive,
    edit,
    save,
    /** Saves at once, where a failure is told by the state alone. */
    flush: (options?: { evenUnchanged: boolean }) => void save(options).catch(() => {}),
    handOver,
    hasTitle,
    isSaved: () => !saver.isRunning() && !hasNews(),
    /** Saves what is left once nobody looks at the form any more. */
    async leave() {
      restoreTitle();
      try {
        await save();
      } catch (error) {
        // Of a record that is no more nobody would find them.
        if (isGone(error)) keepTexts(kind.storageKey(record), null);
        else handOver();
        throw error;
      }
    },
  };
}

export type Draft<Entity, Form extends Texts> = ReturnType<typeof createDraft<Entity, Form>>;
