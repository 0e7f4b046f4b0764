export { CloudRichEditor } from "./CloudRichEditor";
export type { AttachmentRecord, CloudRichEditorProps } from "./types";
