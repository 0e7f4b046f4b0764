export { CloudRichEditor } from "./CloudRichEditor";
export type { CloudRichEditorProps } from "./types";
