import { compareNames } from "common/collation";
import { readHashtag } from "common/hashtags";
import { rewriteNoteTags } from "common/note-tags";
import type { QuickNote, QuickNoteTag } from "common/notes";
import { isInTag } from "common/tag-paths";
import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import { createQuickNotes, hasTag } from "./notes";

/** Every tag that a note carries, by name. A tag counts the notes that choosing it shows, so those below it too. */
export function countTags(notes: QuickNote[]): QuickNoteTag[] {
  const carried = new Set<string>();
  const counts = new Map<string, number>();
  for (const { tags } of notes) {
    const paths = new Set<string>();
    for (const tag of tags) {
      carried.add(tag);
      for (let end = tag.indexOf("/"); end >= 0; end = tag.indexOf("/", end + 1))
        paths.add(tag.slice(0, end));
      paths.add(tag);
    }
    for (const path of paths) counts.set(path, (counts.get(path) ?? 0) + 1);
  }
  return [...carried].sort(compareNames).map((name) => ({ name, count: counts.get(name) ?? 0 }));
}

/** Tags live in the texts of the notes alone, so a change rewrites these. Call changes in a transaction. */
export function createNoteTags(backend: Backend) {
  const { notes, present, change, throwAway } = createQuickNotes(backend);

  /** Also in the trash: a restored note must not bring the old tag back. Gives how many changed outside it. */
  function rewrite(user: number, tag: string, path: (old: string) => string | null) {
    const touched = notes
      .list(user)
      .filter((note) => hasTag(note, tag) && note.tags.some((old) => path(old) !== old));
    for (const note of touched) {
      change(user, note, {
        content: rewriteNoteTags(note.content, path),
        tags: [...new Set(note.tags.flatMap((old) => path(old) ?? []))],
      });
    }
    return touched.filter(({ deleted_at }) => !deleted_at).length;
  }

  function expectReadable(name: string) {
    const read = readHashtag(`#${name}`, 0);
    if (read?.value === name && read.to === name.length + 1) return;
    throw new Refusal(400, `「${name}」不能用作标签，请换一个名称`);
  }

  return {
    list: (user: number) => countTags(present(user)),
    rename(user: number, name: string, newName: string) {
      expectReadable(newName);
      const taken = newName !== name && present(user).some(({ tags }) => tags.includes(newName));
      if (taken) throw new Refusal(400, `已有标签「${newName}」，请改用“合并标签”`);
      rewrite(user, name, (old) => (isInTag(old, name) ? newName + old.slice(name.length) : old));
    },
    merge(user: number, name: string, target: string) {
      expectReadable(target);
      // Merged into a tag below itself, a tag leaves what is there already in its place.
      return rewrite(user, name, (old) =>
        isInTag(old, name) && !isInTag(old, target) ? target + old.slice(name.length) : old,
      );
    },
    /** Takes the tag and those below it out of the notes. */
    remove: (user: number, name: string) => rewrite(user, name, (old) => (isInTag(old, name) ? null : old)),
    removeWithNotes(user: number, name: string) {
      for (const note of present(user)) if (hasTag(note, name)) throwAway(user, note);
    },
  };
}
