export { CloudNoteEditor } from "./editor";
