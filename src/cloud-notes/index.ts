export { CloudNoteEditor } from "./editor";
export { hideNoteText } from "./editor/markdown/hideNoteText";
