export { sanitizeLegacyNoteHtml } from "./editorCompatibility";
