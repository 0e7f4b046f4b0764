import type { CloudNote, CloudNoteSnapshot } from "common/cloud-notes";
import { sharedEnds } from "common/difference";
import { fingerprint } from "@/core/saving";

export const DEFAULT_NOTEBOOK = "我的笔记";
export const isDefaultNotebook = (name: string) => name === DEFAULT_NOTEBOOK || name === "每日笔记";

export const EMPTY_CLOUD_SNAPSHOT: CloudNoteSnapshot = {
  title: "",
  content: "",
  content_html: "",
  notebook: DEFAULT_NOTEBOOK,
  tags: [],
};

export const snapshotOf = (note: CloudNoteSnapshot): CloudNoteSnapshot => ({
  title: note.title,
  content: note.content,
  content_html: note.content_html ?? "",
  notebook: note.notebook,
  tags: note.tags,
});

/**
 * A note that the server has yet to make: it has its place in the list, and under the typing hand, at once. Its id is
 * below 0 until the server gives it another.
 */
export function newNote(fields: Partial<CloudNoteSnapshot>, id = -Date.now()): CloudNote {
  const now = new Date().toISOString();
  return {
    ...EMPTY_CLOUD_SNAPSHOT,
    ...fields,
    id,
    revision: 0,
    marked: false,
    daily_date: null,
    created_at: now,
    updated_at: now,
    deleted_at: null,
  };
}

export const isNew = (id: number) => id < 0;

/** A record for the list, which holds on to no long text. */
export const summaryOf = (note: CloudNote): CloudNote => ({
  ...note,
  content: "",
  content_html: "",
  last_html: undefined,
  body_loaded: false,
});

export const sameCloudSnapshot = (a: CloudNoteSnapshot, b: CloudNoteSnapshot) =>
  a.title === b.title &&
  a.notebook === b.notebook &&
  a.content === b.content &&
  (a.content_html ?? "") === (b.content_html ?? "") &&
  a.tags.length === b.tags.length &&
  a.tags.every((tag, index) => tag === b.tags[index]);

/** The same in whatever notebook. */
export const fingerprintOf = ({ title, content, content_html, tags }: CloudNoteSnapshot) =>
  fingerprint([title.trim(), tags.join("\n"), content, content_html ?? ""].join("\0"));

/** Both sides in one text: the lines they share at the start and the end once, the rest between markers. */
export function mergeSnapshots(local: CloudNoteSnapshot, remote: CloudNoteSnapshot): CloudNoteSnapshot {
  const [mine, theirs] = [local.content.split("\n"), remote.content.split("\n")];
  const { start, end } = sharedEnds(mine, theirs);
  return {
    title: local.title === remote.title ? local.title : `${local.title || remote.title}（待确认）`,
    content: [
      ...mine.slice(0, start),
      "<<<<<<< 本地草稿",
      ...mine.slice(start, mine.length - end),
      "=======",
      ...theirs.slice(start, theirs.length - end),
      ">>>>>>> 云端版本",
      ...mine.slice(mine.length - end),
    ].join("\n"),
    content_html: "",
    notebook: local.notebook,
    tags: [...new Set([...local.tags, ...remote.tags])],
  };
}
