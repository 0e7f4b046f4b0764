// Other rooms may load this with their first page: the editor stays out of it.
export { linkedNoteId, NoteText } from "./markdown/NoteText";
