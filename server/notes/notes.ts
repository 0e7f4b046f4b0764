import type { QuickNote } from "common/notes";
import { isInTag } from "common/tag-paths";
import { format } from "date-fns";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound } from "../core/http";
import { searchTerms } from "../core/search";
import { createNoteHistory } from "./history";

export interface StoredQuickNote extends Stored, Omit<QuickNote, "id" | "revision"> {
  /** Clients that got no answer send a new note again under the same key, and get the one made the first time. */
  creation_key?: string;
}

type NewNote = Pick<QuickNote, "content" | "tags"> & Partial<Pick<QuickNote, "is_daily" | "daily_date">>;

export interface NoteFilter {
  tag?: string;
  search?: string;
  is_daily?: boolean;
  daily_date?: string;
}

/** Call changes that touch several records in a transaction. */
export function createQuickNotes(backend: Backend) {
  const { data, clock } = backend;
  const notes = data.collection<StoredQuickNote>("quick_note");
  const history = createNoteHistory(backend);
  const now = () => format(clock.now(), "yyyy-MM-dd HH:mm:ss");

  function find(user: number, id: number): StoredQuickNote {
    const note = notes.get(user, id);
    if (!note) throw notFound("随手记不存在或已被删除");
    return note;
  }

  const ordered = new Map<number, { records: readonly StoredQuickNote[]; stream: StoredQuickNote[] }>();

  /** Sorting takes most of a request's time, so it waits for a change. */
  function inOrder(user: number): StoredQuickNote[] {
    const records = notes.list(user);
    const known = ordered.get(user);
    const same = known?.records.length === records.length;
    if (known && same && records.every((note, index) => note === known.records[index])) return known.stream;
    const stream = records.toReversed().sort(inStream);
    ordered.set(user, { records, stream });
    return stream;
  }

  return {
    notes,
    find,
    /** Without the trash, in no order to rely on. */
    present: (user: number) => notes.list(user).filter(({ deleted_at }) => !deleted_at),
    list(user: number, filter: NoteFilter = {}, trash = false) {
      const matches = matcher(filter);
      return inOrder(user).filter((note) => Boolean(note.deleted_at) === trash && matches(note));
    },
    create(user: number, { content, tags, is_daily = false, daily_date = null }: NewNote, key?: string) {
      const made = key && notes.list(user).find(({ creation_key }) => creation_key === key);
      if (made) return made;
      return notes.insert(user, {
        creation_key: key,
        content,
        tags,
        created_at: now(),
        updated_at: now(),
        pinned: false,
        deleted_at: null,
        is_daily,
        daily_date,
      });
    },
    change(
      user: number,
      note: StoredQuickNote,
      patch: Partial<Pick<QuickNote, "content" | "tags" | "created_at">>,
    ) {
      if (patch.content !== undefined && patch.content !== note.content) history.keep(user, note);
      return notes.update(user, note.id, { ...patch, updated_at: now() });
    },
    /** An open editor may still save a note that was pinned or thrown away meanwhile: its revision stays. */
    pin: (user: number, { id, pinned }: StoredQuickNote) =>
      notes.update(user, id, { pinned: !pinned }, { quiet: true }),
    throwAway: (user: number, { id }: StoredQuickNote) =>
      notes.update(user, id, { deleted_at: now() }, { quiet: true }),
    takeBack: (user: number, { id }: StoredQuickNote) =>
      notes.update(user, id, { deleted_at: null }, { quiet: true }),
  };
}

/** The tag itself or one below it. */
export const hasTag = ({ tags }: Pick<QuickNote, "tags">, tag: string) =>
  tags.some((own) => isInTag(own, tag));

export const showQuickNote = ({ creation_key: _, ...note }: StoredQuickNote): QuickNote => note;

/** Pinned notes first, then the newest. */
function inStream(a: StoredQuickNote, b: StoredQuickNote) {
  if (a.pinned !== b.pinned) return a.pinned ? -1 : 1;
  if (a.created_at !== b.created_at) return a.created_at > b.created_at ? -1 : 1;
  return b.id - a.id;
}

/** A record never changes in place, so its text is lower-cased once. */
const searched = new WeakMap<StoredQuickNote, string>();

function searchedText(note: StoredQuickNote): string {
  const known = searched.get(note);
  if (known !== undefined) return known;
  const text = note.content.toLowerCase();
  searched.set(note, text);
  return text;
}

function matcher({ tag, search = "", is_daily, daily_date }: NoteFilter) {
  const terms = searchTerms(search);
  return (note: StoredQuickNote) =>
    (!tag || hasTag(note, tag)) &&
    (is_daily === undefined || note.is_daily === is_daily) &&
    (!daily_date || note.daily_date === daily_date) &&
    (terms.length === 0 || terms.every((term) => searchedText(note).includes(term)));
}
