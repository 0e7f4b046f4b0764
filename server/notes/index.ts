/*
 * Gathers the routes, levers and agent rows of the notes into one room for the server.
 */
import { countedAs } from "../admin";
import type { Room } from "../core/rooms";
import { NOTE_AGENT_ROWS } from "./agent-rows";
import { noteImages } from "./image-routes";
import { noteImport } from "./import/routes";
import { noteLevers } from "./levers";
import { QUICK_NOTE } from "./notes";
import { notes } from "./routes";
import { noteTags } from "./tag-routes";

export { NOTE_FILE } from "./image-routes";
export { createQuickNotes } from "./notes";

/**
 * `noteImport` must stay under `signedIn`, since it takes the user's id from the context.
 */
export const notesRoom: Room = {
  open: [noteImages],
  signedIn: [notes, noteTags, noteImport],
  levers: noteLevers,
  rows: [...NOTE_AGENT_ROWS, countedAs("total_notes", QUICK_NOTE)],
};
