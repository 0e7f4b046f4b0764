import type { LineSpacing } from "../markdown/editor-shared";

/** A file stored with a note. */
interface AttachmentRecord {
  id: number;
  note_id: number;
  original_name: string;
  mime_type: string | null;
  size: number;
  created_at: string;
}

export interface CloudRichEditorProps {
  /** Whose text this is, for screen readers. */
  label?: string;
  /** The identity of the document. A new one loads the editor anew. */
  noteId: number;
  /** The document as note Markdown. */
  value: string;
  /** Whether `value` was written elsewhere: an undo here leaves that alone. */
  isNews?: boolean;
  /** The same document as HTML, shown instead of the Markdown when it is not empty. */
  htmlValue?: string;
  /** Gets the document after each change. */
  onChange(markdown: string, html: string): void;
  /** Gets a `value` that came in the middle of a composition. The next change takes its place. */
  onOverruled?(markdown: string): void;
  /** The focus has left the editor. */
  onBlur(): void;
  /**
   * Asks for a save: with the document soon after every change, so that the mounter can gather quick ones, and
   * without it when the user pressed Ctrl+S.
   */
  onSave(markdown?: string, html?: string): void;
  /** Stores an image and answers its address. Without it the editor offers no images. */
  uploadImage?(file: File): Promise<string | undefined | null>;
  /** Stores a file as an attachment. Without it the editor offers none. */
  uploadAttachment?(file: File): Promise<AttachmentRecord | undefined | null>;
  /** A file was pasted or dropped that cannot be stored here. */
  onFileRefused?(): void;
  openAttachment?(attachment: AttachmentRecord): void;
  /** A chip was clicked. */
  previewAttachment?(attachment: AttachmentRecord): void;
  /** Makes a task from a text; false when none was made. Without it the editor offers no linked tasks. */
  createLinkedTodo?(text: string): Promise<unknown>;
  compactToolbar?: boolean;
  toolbarPosition?: "top" | "bottom";
  minHeightClass?: string;
  enableBlockDragging?: boolean;
  lineSpacing?: LineSpacing;
  /** Without it the toolbar offers no line spacing. */
  onLineSpacingChange?(value: LineSpacing): void;
}
