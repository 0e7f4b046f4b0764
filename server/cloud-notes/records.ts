import type { CloudNote, CloudNoteSnapshot } from "common/cloud-notes";
import { cutText } from "common/text";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

/** What is known of a version without reading it from disk. */
export interface VersionEntry {
  id: number;
  kept_at: number;
  length: number;
  /** A restore or another writer replaced it: it is never thinned out. */
  overwritten: boolean;
}

/** A task line as the last save had it. */
export interface KnownLine {
  text: string;
  done: boolean;
  typed_at: number;
  /** It stands in a quote or a table. */
  enclosed?: boolean;
  /** It stood there before such boxes made tasks, and makes none until it is reworded. */
  isOld?: boolean;
  /** `title` is the one that the line gave to a task of its own making, and null for one that it found. */
  task: { id: number; title: string | null } | null;
}

export interface StoredCloudNote extends Stored, Omit<CloudNote, "id" | "revision" | "body_loaded"> {
  /** Who saved the text last; null when the next one to do so overwrites it in any case. */
  writer?: string | null;
  versions?: VersionEntry[];
  task_lines?: KnownLine[];
}
export const CLOUD_NOTE = defineKind<StoredCloudNote>("cloud_note");

/** One for an account: its revision counts the changes. */
const COUNTER = defineKind<Stored>("cloud_note_counter");

export function createChangeCounter({ data }: Backend) {
  const counters = data.collection(COUNTER);
  return {
    signature: (user: number) => `${counters.list(user)[0]?.revision ?? 0}`,
    /** Another object after every change, so that what is worked out from the notes can be kept by it. */
    stamp: (user: number): object => counters.list(user)[0] ?? {},
    /** A transaction that the account's other devices will notice. */
    counted: <R>(user: number, work: () => R): R =>
      data.transaction(() => {
        const [counter] = counters.list(user);
        if (counter) counters.update(user, counter.id, {});
        else counters.insert(user, {});
        return work();
      }),
  };
}

/** Works something out once for each state of a note: a change gives a new record. */
export function oncePerState<T>(derive: (note: StoredCloudNote) => T) {
  const known = new WeakMap<StoredCloudNote, T>();
  return (note: StoredCloudNote): T => {
    if (!known.has(note)) known.set(note, derive(note));
    return known.get(note) as T;
  };
}

export const titleOf = ({ title }: { title: string }) => title.trim() || "无标题";

export const snapshotOf = (note: CloudNoteSnapshot): CloudNoteSnapshot => {
  const { title, content, content_html, notebook, tags } = note;
  return { title, content, content_html, notebook, tags };
};

export function showCloudNote(stored: StoredCloudNote): CloudNote {
  const { writer: _writer, versions: _versions, task_lines: _lines, ...note } = stored;
  return { ...note, body_loaded: true };
}

export const SUMMARY_LENGTH = 200;

export const showSummary = oncePerState(
  (note): CloudNote => ({
    ...showCloudNote(note),
    content: cutText(note.content, SUMMARY_LENGTH),
    content_html: "",
    last_html: undefined,
    body_loaded: false,
  }),
);
