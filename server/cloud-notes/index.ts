import { countedAs } from "../admin";
import { WHEN_EVENTS_ERASED } from "../calendar";
import type { Room } from "../core/rooms";
import { WHEN_TODOS_ERASED } from "../tasks";
import { CLOUD_NOTE_AGENT_ROWS } from "./agent-rows";
import { cloudNoteAttachments } from "./attachment-routes";
import { cloudNoteLevers } from "./levers";
import { cloudNoteLinks } from "./link-routes";
import { createNoteLinks } from "./links";
import { cloudNotebooks } from "./notebook-routes";
import { CLOUD_NOTE } from "./records";
import { cloudNotes } from "./routes";

export const cloudNotesRoom: Room = {
  // `cloudNotes` stands last: it takes any one segment for an id.
  signedIn: [cloudNotebooks, cloudNoteLinks, cloudNoteAttachments, cloudNotes],
  levers: cloudNoteLevers,
  rows: [
    ...CLOUD_NOTE_AGENT_ROWS,
    countedAs("total_notes", CLOUD_NOTE),
    WHEN_TODOS_ERASED.row((backend, todos) => createNoteLinks(backend).forget("todo", todos)),
    WHEN_EVENTS_ERASED.row((backend, events) => createNoteLinks(backend).forget("event", events)),
  ],
};
