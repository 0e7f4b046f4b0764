export { sanitizeLegacyNoteHtml } from "./editor-compatibility";
