import type { CloudNoteSnapshot } from "common/cloud-notes";
import type { Backend } from "../core/backend";
import { expectRevision, notFound } from "../core/http";
import { usersDay } from "../core/users-clock";
import { createHistory } from "./history";
import { createNotebooks, DAILY_NOTEBOOK } from "./notebooks";
import { latestFirst } from "./order";
import { CLOUD_NOTE, createChangeCounter, type StoredCloudNote, showCloudNote, snapshotOf } from "./records";
import { createTaskLines } from "./task-lines";

type Fields = Partial<CloudNoteSnapshot>;

const missing = () => notFound("云笔记不存在或已被删除");

/** A `writer` tells one device from another. Without one, whatever a change replaces is kept as a version. */
export function createCloudNotes(backend: Backend) {
  const { data, clock } = backend;
  const notes = data.collection(CLOUD_NOTE);
  const notebooks = createNotebooks(backend);
  const history = createHistory(backend);
  const followTaskLines = createTaskLines(backend);
  const { counted } = createChangeCounter(backend);

  const present = (user: number) => notes.list(user).filter(({ deleted_at }) => !deleted_at);
  const ofDay = (user: number, day: string) => present(user).find(({ daily_date }) => daily_date === day);

  function findAnywhere(user: number, id: number) {
    const note = notes.get(user, id);
    if (!note) throw missing();
    return note;
  }

  function find(user: number, id: number) {
    const note = findAnywhere(user, id);
    if (note.deleted_at) throw missing();
    return note;
  }

  const create = (user: number, fields: Fields & { daily_date?: string }, writer: string | null = null) =>
    counted(user, () => {
      const now = clock.now().toISOString();
      const note = notes.insert(user, {
        title: fields.title ?? "",
        content: fields.content ?? "",
        content_html: fields.content_html ?? "",
        notebook: notebooks.provide(user, fields.notebook),
        tags: fields.tags ?? [],
        marked: false,
        daily_date: fields.daily_date ?? null,
        created_at: now,
        updated_at: now,
        deleted_at: null,
        writer,
      });
      const task_lines = followTaskLines(user, { id: note.id, content: "" }, note.content);
      return task_lines.length > 0 ? notes.update(user, note.id, { task_lines }, { quiet: true }) : note;
    });

  const change = (user: number, note: StoredCloudNote, patch: Fields, writer: string | null = null) =>
    counted(user, () => {
      const next = { ...snapshotOf(note), ...patch };
      const fields: Partial<StoredCloudNote> = {
        ...next,
        notebook: notebooks.provide(user, next.notebook),
        updated_at: clock.now().toISOString(),
      };
      if (next.content !== note.content) {
        // The editor loads the HTML first: an old one would bring the old text back.
        fields.content_html = patch.content_html ?? "";
        fields.task_lines = followTaskLines(user, note, next.content);
      }
      fields.last_html = fields.content_html ? undefined : note.content_html || note.last_html;
      const overwrites = writer === null || writer !== note.writer;
      const changesText = next.content !== note.content || next.title !== note.title;
      if (changesText || (overwrites && next.content_html !== note.content_html)) {
        fields.versions = history.keep(user, note, next.content, overwrites);
        fields.writer = writer;
      }
      return notes.update(user, note.id, fields);
    });

  return {
    notes,
    /** Without the trash, in the order of creation. */
    present,
    /** Without the trash, the latest change first. */
    list: (user: number) => present(user).sort(latestFirst),
    /** A note outside the trash. */
    find,
    create,
    change,
    /** A note that another device has put into the trash takes the text all the same, and stays there. */
    save(user: number, id: number, patch: Fields, expected: number | null | undefined, writer: string) {
      const note = findAnywhere(user, id);
      if (expected && expected !== note.revision && note.writer) {
        // Two tabs share a sign-in. The refusal is what shows that the next save may replace another's text.
        notes.update(user, id, { writer: null }, { quiet: true });
      }
      expectRevision(note, expected, showCloudNote(note));
      return change(user, note, patch, writer);
    },
    /** The note stays in its notebook: the one of that time may have been renamed or deleted. */
    restoreVersion(user: number, id: number, version: number) {
      const note = find(user, id);
      const { title, content, content_html, tags } = history.find(user, id, version);
      return change(user, note, { title, content, content_html, tags });
    },
    daily: (user: number, day = usersDay(clock)) =>
      ofDay(user, day) ?? create(user, { title: day, notebook: DAILY_NOTEBOOK, daily_date: day }),
    toggleMark: (user: number, id: number) =>
      counted(user, () => notes.update(user, id, { marked: !find(user, id).marked })),
    throwAway(user: number, id: number) {
      if (findAnywhere(user, id).deleted_at) return;
      counted(user, () => notes.update(user, id, { deleted_at: clock.now().toISOString() }));
    },
    restore(user: number, id: number) {
      const note = findAnywhere(user, id);
      if (!note.deleted_at) return note;
      // A day has one note: if it got a new one meanwhile, this one comes back as an ordinary note.
      const daily_date = note.daily_date && ofDay(user, note.daily_date) ? null : note.daily_date;
      return counted(user, () => notes.update(user, id, { deleted_at: null, daily_date }));
    },
  };
}
