import type { CloudNoteTargetType } from "common/cloud-notes";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

interface NoteLink extends Stored {
  note_id: number;
  type: CloudNoteTargetType;
  target_id: number;
}
const LINK = defineKind<NoteLink>("cloud_note_link");

/** Links from cloud notes to tasks and events. They belong to the account that owns the note. */
export function createNoteLinks({ data }: Backend) {
  const links = data.collection(LINK);
  const matches = (type: CloudNoteTargetType, target: number) => (link: NoteLink) =>
    link.type === type && link.target_id === target;

  return {
    ofNote: (user: number, note: number) => links.list(user).filter(({ note_id }) => note_id === note),
    /** The notes linked to a task or an event, the latest link first. */
    notesOf: (user: number, type: CloudNoteTargetType, target: number) =>
      links
        .list(user)
        .filter(matches(type, target))
        .map(({ note_id }) => note_id)
        .reverse(),
    add(user: number, note_id: number, type: CloudNoteTargetType, targets: number[]) {
      const known = new Set(
        links
          .list(user)
          .filter((link) => link.note_id === note_id && link.type === type)
          .map(({ target_id }) => target_id),
      );
      for (const target_id of targets)
        if (!known.has(target_id)) links.insert(user, { note_id, type, target_id });
    },
    remove(user: number, note: number, type: CloudNoteTargetType, target: number) {
      for (const link of links.list(user).filter(matches(type, target))) {
        if (link.note_id === note) links.remove(user, link.id);
      }
    },
    /** For tasks or events that are gone for good. */
    forget(type: CloudNoteTargetType, targets: ReadonlySet<number>) {
      for (const user of links.owners()) {
        for (const link of links.list(user)) {
          if (link.type === type && targets.has(link.target_id)) links.remove(user, link.id);
        }
      }
    },
  };
}
