/*
 * Hands cloud notes to the knowledge side and tells how they stand there. A stored hand-off holds
 * the title and text as last handed over; comparing it with the note and looking for the collected
 * source gives the status. `handOver` starts from that status and, unless the note is up to date,
 * writes the hand-off and its source in one transaction.
 */
import type { CloudNoteKnowledgeLink } from "common/cloud-notes";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import { collectedSource, collectSource } from "../knowledge";
import { type StoredCloudNote, titleOf } from "./records";

/** A note as it was when it was last handed to knowledge preparation. Its id is that of the collection item. */
export interface HandOff extends Stored {
  note_id: number;
  note_revision: number;
  title: string;
  content: string;
  handed_at: string;
}
const HAND_OFF = defineKind<HandOff>("cloud_note_hand_off");

export function createHandOffs(backend: Backend) {
  const { data, clock } = backend;
  const handOffs = data.collection(HAND_OFF);

  function linkOf(user: number, handOff: HandOff, note: StoredCloudNote): CloudNoteKnowledgeLink {
    // With its source in the trash, a note can be handed over again, which brings that back.
    const hasArrived = collectedSource(backend, user, handOff.id) !== undefined;
    // A note handed over at revision 3 and rewritten up to revision 5 is still `published` while
    // its source exists, but no longer `up_to_date`.
    return {
      knowledge_item_id: handOff.id,
      status: hasArrived ? "published" : "pending",
      // Not by revision: a mark raises that too.
      up_to_date: hasArrived && handOff.title === note.title && handOff.content === note.content,
      source_note_revision: handOff.note_revision,
      current_note_revision: note.revision,
    };
  }

  // Null means the note was never handed over, which `handOver` uses to choose between insert and
  // update.
  function statusOf(user: number, note: StoredCloudNote) {
    const handOff = handOffs.list(user).find(({ note_id }) => note_id === note.id);
    return handOff ? linkOf(user, handOff, note) : null;
  }

  return {
    handOffs,
    statusOf,
    handOver(user: number, note: StoredCloudNote): CloudNoteKnowledgeLink {
      const known = statusOf(user, note);
      if (known?.up_to_date) return { ...known, duplicate: true, updated: false };
      if (!note.content.trim()) throw new Refusal(400, "正文为空，写下内容后再送入知识整理");
      const fields = {
        note_id: note.id,
        note_revision: note.revision,
        title: note.title,
        content: note.content,
        handed_at: clock.now().toISOString(),
      };
      return data.transaction(() => {
        // An update keeps the hand-off's id, under which the source is collected, and leaves one
        // hand-off for each note.
        const handOff = known
          ? handOffs.update(user, known.knowledge_item_id, fields)
          : handOffs.insert(user, fields);
        // The source is given the title from `titleOf`, but the hand-off keeps the note's own
        // `title`, since `linkOf` compares the two directly.
        collectSource(backend, user, {
          title: titleOf(note),
          content: note.content,
          collection_item_id: handOff.id,
        });
        // The link is worked out after collecting, because its status depends on whether the
        // source is found.
        return { ...linkOf(user, handOff, note), duplicate: false, updated: known !== null };
      });
    },
  };
}
