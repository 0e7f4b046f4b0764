import type { QuickNote, QuickNoteConnections } from "common/notes";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import { createQuickNotes } from "./notes";

interface QuickNoteLink extends Stored {
  /** The origin, when the other one is its follow-up. */
  note_id: number;
  target_id: number;
  follow_up: boolean;
}
const LINK = defineKind<QuickNoteLink>("quick_note_link");

const SUGGESTIONS = 5;

/** Links between quick notes. Both ends show them; neither note changes by them. */
export function createNoteLinks(backend: Backend) {
  const links = backend.data.collection(LINK);
  const { notes, present } = createQuickNotes(backend);

  const linksOf = (user: number, note: number) =>
    links.list(user).filter(({ note_id, target_id }) => note_id === note || target_id === note);
  const otherEnd = (note: number, { note_id, target_id }: QuickNoteLink) =>
    note_id === note ? target_id : note_id;

  /** Notes that share the most tags, the newest among equals. */
  function suggest(user: number, { id, tags }: QuickNote) {
    const known = new Set([id, ...linksOf(user, id).map((link) => otherEnd(id, link))]);
    const wanted = new Set(tags);
    const shared = (note: QuickNote) => note.tags.filter((tag) => wanted.has(tag)).length;
    return present(user)
      .map((note) => ({ note, shared: known.has(note.id) ? 0 : shared(note) }))
      .filter(({ shared }) => shared > 0)
      .sort((a, b) => b.shared - a.shared || (a.note.created_at > b.note.created_at ? -1 : 1))
      .slice(0, SUGGESTIONS)
      .map(({ note }) => note);
  }

  return {
    suggest,
    connections(user: number, note: QuickNote): QuickNoteConnections {
      const found = linksOf(user, note.id).flatMap((link) => {
        const other = notes.get(user, otherEnd(note.id, link));
        return other && !other.deleted_at ? [{ link, other }] : [];
      });
      const pick = (wanted: (link: QuickNoteLink) => boolean) =>
        found.filter(({ link }) => wanted(link)).map(({ other }) => other);
      return {
        related: pick(({ follow_up }) => !follow_up),
        follow_ups: pick(({ follow_up, note_id }) => follow_up && note_id === note.id).reverse(),
        sources: pick(({ follow_up, target_id }) => follow_up && target_id === note.id),
        suggestions: suggest(user, note),
      };
    },
    add(user: number, note: QuickNote, target: QuickNote, follow_up = false) {
      if (note.id === target.id) throw new Refusal(400, "不能关联记录自身");
      if (target.deleted_at) throw new Refusal(400, "要关联的记录已移入回收站");
      if (linksOf(user, note.id).some((link) => otherEnd(note.id, link) === target.id)) return;
      links.insert(user, { note_id: note.id, target_id: target.id, follow_up });
    },
  };
}
