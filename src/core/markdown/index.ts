// Stored HTML is cleaned by `@/core/markdown/sanitise`, which only the pages that show it load.
export { displayImageUrl, safeNoteUrl, uploadPathOf } from "./addresses";
export { attachNoteImage } from "./attachNoteImage";
export {
  isImageFile,
  LINE_SPACING,
  type LineSpacing,
  normaliseImageFile,
  pickPastedImage,
  readClipboardImage,
} from "./editor-shared";
export { normaliseEditorHtml, normaliseEditorNodes } from "./normalise/normalise-editor-html";
export { markdownToHtml } from "./read/markdownToHtml";
export { chooseNoteMarkdown } from "./write/choose-note-markdown";
export { htmlToNoteMarkdown } from "./write/html-to-note-markdown";
export { plainTextToNoteMarkdown } from "./write/plainTextToNoteMarkdown";
