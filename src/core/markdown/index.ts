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
} from "./editorShared";
export { escapeNoteHtml } from "./escapeNoteHtml";
export { normaliseEditorHtml, normaliseEditorNodes } from "./normalise/normaliseEditorHtml";
export { markdownToHtml } from "./read/markdownToHtml";
export { chooseNoteMarkdown } from "./write/chooseNoteMarkdown";
export { htmlToNoteMarkdown } from "./write/htmlToNoteMarkdown";
export { plainTextToNoteMarkdown } from "./write/plainTextToNoteMarkdown";
