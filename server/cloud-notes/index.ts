import { WHEN_EVENTS_ERASED } from "../calendar";
import type { Room } from "../core/rooms";
import { WHEN_TODOS_ERASED } from "../tasks";
import { CLOUD_NOTE_AGENT_ROWS } from "./agent-rows";
import { createNoteLinks } from "./links";
import { cloudNotes } from "./routes";

export const cloudNotesRoom: Room = {
  signedIn: [cloudNotes],
  rows: [
    ...CLOUD_NOTE_AGENT_ROWS,
    WHEN_TODOS_ERASED.row((backend, todos) => createNoteLinks(backend).forget("todo", todos)),
    WHEN_EVENTS_ERASED.row((backend, events) => createNoteLinks(backend).forget("event", events)),
  ],
};
