import { isRecord, isText } from "common/json";
import { newId } from "common/new-id";
import { createStore } from "zustand/vanilla";
import { ApiError, fresh } from "../api";
import { createLatest, startPolling } from "../async";
import { isSameJson } from "../keep-known";
import { keysLeft, localStore, TYPED } from "../storage";
import { createKeeper } from "./createKeeper";
import {
  dropEdits,
  type Edits,
  type FieldNames,
  NO_EDITS,
  partFingerprints,
  partsChangedTwice,
  partsOf,
  stillUnsaved,
  typedSince,
  withChange,
} from "./edits";
import { onPageHidden } from "./leaving";
import { takeTextSlot } from "./takeTextSlot";

const FOLLOW_EVERY_MS = 60_000;
/** Each but the first because others have changed the record between its reading and the write. */
const MOST_SENDINGS = 5;
const REMAKE = "已在另一设备或窗口删除。要用这里的内容重新创建吗？";

export interface KeptFormOptions<Entity, Form extends object> {
  /** Names the form among all others of this user, such as "event:7" or "event:new". */
  place: string;
  /** As the page knows it, or as a new one begins. */
  record: Entity;
  formOf(record: Entity): Form;
  /** Asks the server for the record, and rejects when it is gone. A new one has nothing to ask for. */
  read?(): Promise<Entity>;
  /** Needed where another device can change the record meanwhile. */
  fieldNames?: FieldNames<Form>;
  /** Needed where the server makes more of a form than it says: a whole day has no hours. Gives the form after that. */
  asStored?(form: Form, record: Entity): Form;
  /** Has `recordsLeft` give the record, also once it is gone from the server. */
  keepsRecord?: boolean;
  /** What the user has just said by where they opened the form, such as a day: edits that an ended page left yield. */
  chosen?: readonly (keyof Form)[];
}

/** A part that was changed here and elsewhere, with what it holds there. */
export interface ChangedTwice {
  name: string;
  theirs: string;
}

export interface KeptFormState<Entity, Form> {
  /** The newest one known. */
  record: Entity;
  /** The record, with what was typed over it. */
  form: Form;
  isEdited: boolean;
  /** These wait for a choice before the form can be saved. */
  changedTwice: ChangedTwice[];
  /** How often a save has had to wait for one. */
  refusals: number;
}

export type Send<Entity, Form, Answer> = (form: Form, record: Entity, key: string) => Promise<Answer>;

/** They are laid over the record, so those of an earlier version may lack a field. */
interface KeptEdits<Form> extends Edits<Form> {
  /** Under which a new record was sent without an answer. */
  key?: string;
  /** Fingerprints of what was sent, with or without an answer: finding it on the server is no change by others. */
  sent?: string[];
  record?: unknown;
}

const isKeptEdits = (value: unknown): value is KeptEdits<object> =>
  isRecord(value) &&
  isRecord(value.typed) &&
  isRecord(value.before) &&
  (!value.key || isText(value.key)) &&
  (!value.sent || Array.isArray(value.sent));

const keyOf = (userId: number | undefined, place: string) => `${TYPED}${userId}:form:${place}`;

/**
 * The records of those forms whose place begins so, and whose edits an ended page has left. Each stands under the rest
 * of its place.
 */
export async function recordsLeft<Entity extends { id: number }>(
  userId: number | undefined,
  placePrefix: string,
) {
  const prefix = keyOf(userId, placePrefix);
  const records = new Map<string, Entity>();
  for (const key of await keysLeft(prefix)) {
    const record = localStore.readJson(key, isKeptEdits)?.record;
    const place = key.slice(prefix.length, key.lastIndexOf("#"));
    if (isRecord(record) && typeof record.id === "number") records.set(place, record as unknown as Entity);
  }
  return records;
}

/**
 * A form that is stored by a button. It holds only what was edited, and follows the server in all else. The edits lie
 * in the browser's storage until they are saved or given up: a phone may end the page without a word.
 */
export function createKeptForm<Entity, Form extends object>(
  userId: number | undefined,
  {
    place,
    record: opened,
    formOf,
    read,
    fieldNames,
    asStored = (form) => form,
    keepsRecord,
    chosen = [],
  }: KeptFormOptions<Entity, Form>,
) {
  const parts = partsOf<Form>(fieldNames ?? {});
  let edits: Edits<Form> = NO_EDITS;
  let key: string | undefined;
  /** Whether the key was used by this form, and not by an earlier one that left its text. */
  let isOwnKey = false;
  let slot: string | undefined;
  let sent: string[] = [];
  /** After a save without an answer the server may hold another record than the one known. */
  let isKnownForSure = true;
  let refusals = 0;
  let search = Promise.resolve();
  const reads = createLatest();
  const store = createStore(() => stateOf(opened));
  const { getState, setState } = store;

  function stateOf(record: Entity): KeptFormState<Entity, Form> {
    const known = formOf(record);
    const changedTwice = (read ? partsChangedTwice(edits, known, parts, sent) : []).map((name) => {
      const values = (parts[name] ?? []).map((field) => known[field]);
      return { name, theirs: values.filter((value) => value && value !== true).join(" ") };
    });
    const isEdited = Object.keys(edits.typed).length > 0;
    return { record, form: { ...known, ...edits.typed }, isEdited, changedTwice, refusals };
  }

  const keeper = createKeeper(() => {
    if (!slot) return;
    const { isEdited, record } = getState();
    const kept = isEdited ? { ...edits, key, sent } : null;
    // Where there is no room for both, the edits count.
    if (kept && keepsRecord && localStore.writeJson(slot, { ...kept, record })) return;
    localStore.writeJson(slot, kept);
  });

  function show(next: Edits<Form>, record = getState().record) {
    edits = next;
    setState(stateOf(record), true);
    keeper.storeAfterKey(Object.values(next.typed).join("").length);
  }

  function take(record: Entity) {
    isKnownForSure = true;
    show(stillUnsaved(edits, formOf(record), parts), record);
  }

  /** Of several answers only that to the last question counts. */
  async function readAgain(read: () => Promise<Entity>) {
    const isLatest = reads.begin();
    const record = await fresh(read);
    if (isLatest()) take(record);
  }

  function readLeftEdits(from: string): KeptEdits<Form> | null {
    const left = localStore.readJson(from, isKeptEdits) as KeptEdits<Form> | null;
    const known = formOf(opened);
    const isOverruled = (field: keyof Form) =>
      left && field in left.typed && chosen.includes(field) && !isSameJson(left.typed[field], known[field]);
    const overruled = Object.values(parts).filter((fields) => fields.some(isOverruled));
    // Without its key: it is another record than the one that the ended page may have made.
    return left && overruled.length > 0 ? dropEdits(left, overruled.flat()) : left;
  }

  async function findKeptEdits(until: AbortSignal) {
    const found = await takeTextSlot(keyOf(userId, place), until);
    if (until.aborted) return;
    slot = found;
    const kept = readLeftEdits(slot);
    key ??= kept?.key;
    sent = [...(kept?.sent ?? []), ...sent];
    const all = {
      typed: { ...kept?.typed, ...edits.typed } as Partial<Form>,
      before: { ...kept?.before, ...edits.before } as Partial<Form>,
    };
    show(stillUnsaved(all, formOf(getState().record), parts));
  }

  const fieldsOf = (name: string) => parts[name] ?? [];

  /**
   * Reads the record anew and hands it to `send` with the form: what differs between the two is what was edited here.
   * Rejects without sending while a part waits for a choice. A new record goes under the key, however often it has to.
   * Begins again where others have changed the record between its reading and the write.
   */
  async function sendToNewest<Answer>(
    send: Send<Entity, Form, Answer>,
    sendingsLeft = MOST_SENDINGS,
  ): Promise<Answer> {
    if (read) {
      const newest = await fresh(read);
      // An answer on its way may be older.
      reads.cancel();
      take(newest);
    }
    const { changedTwice } = getState();
    if (changedTwice.length > 0) {
      refusals += 1;
      show(edits);
      const names = changedTwice.map(({ name }) => `「${name}」`).join("、");
      throw new Error(`${names}在别处也改过，请先选择留下哪一个`);
    }
    return sendForm(send).catch((error) => {
      const isOvertaken = read && error instanceof ApiError && error.current !== undefined;
      if (!isOvertaken || sendingsLeft === 1) throw error;
      return sendToNewest(send, sendingsLeft - 1);
    });
  }

  async function sendForm<Answer>(send: Send<Entity, Form, Answer>) {
    const { form, record } = getState();
    key ??= newId();
    isOwnKey = true;
    // Found by a later form, all of it has to be what was sent.
    if (!read) edits = { typed: form, before: { ...formOf(record), ...edits.before } };
    else sent = [...new Set([...sent, ...partFingerprints(asStored(form, record), parts)])];
    keeper.storeNow();
    isKnownForSure = !read;
    return send(form, record, key);
  }

  /** Where the record turns out to be deleted elsewhere, the user may have `make` create it anew. */
  const save = <Answer>(send: Send<Entity, Form, Answer>, make?: Send<Entity, Form, Answer>) =>
    sendToNewest(send).catch((error) => {
      const isGone = read && error instanceof ApiError && error.status === 404;
      if (!make || !isGone || !window.confirm(REMAKE)) throw error;
      return sendForm(make);
    });

  /** What is typed from the moment of sending on is left for the next save. */
  async function stay(send: Send<Entity, Form, Entity>, work: typeof sendForm<Entity>) {
    let sentForm = getState().form;
    let { typed } = edits;
    const record = await work((form, newest, key) => {
      sentForm = form;
      typed = edits.typed;
      return send(form, newest, key);
    });
    reads.cancel();
    isKnownForSure = true;
    sent = [];
    const touched = { ...typed, ...edits.typed };
    show(typedSince(touched, sentForm, getState().form, formOf(record), parts), record);
  }

  return {
    ...store,

    start() {
      const life = new AbortController();
      search = findKeptEdits(life.signal);
      const stops = [onPageHidden(keeper.flush), reads.cancel];
      if (read)
        stops.push(startPolling({ firstAfterMs: 0, everyMs: FOLLOW_EVERY_MS, ask: () => readAgain(read) }));
      return () => {
        for (const stop of stops) stop();
        keeper.flush();
        slot = undefined;
        life.abort();
      };
    },

    change(change: Partial<Form>) {
      // With other words it is another record than the one that an earlier form may have made.
      if (!isOwnKey) key = undefined;
      show(withChange(edits, formOf(getState().record), change, parts, isKnownForSure));
    },

    keepOwn(name: string) {
      const known = formOf(getState().record);
      const before = Object.fromEntries(fieldsOf(name).map((field) => [field, known[field]]));
      show({ ...edits, before: { ...edits.before, ...before } });
    },
    takeTheirs: (name: string) => show(dropEdits(edits, fieldsOf(name))),

    /** Once they are stored, or the user has agreed to lose them. */
    forgetEdits() {
      keeper.flush();
      key = undefined;
      isOwnKey = false;
      if (slot) localStore.remove(slot);
    },

    save,

    /** `save` for a form that stays open. */
    saveAndStay: (send: Send<Entity, Form, Entity>) => stay(send, sendToNewest),
    /** Has a record made anew that was deleted elsewhere, and goes on with the new one. */
    remakeAndStay: (send: Send<Entity, Form, Entity>) => stay(send, sendForm),

    /** Ends once the edits that an earlier page may have left are in the form. */
    whenFound: () => search,
  };
}
