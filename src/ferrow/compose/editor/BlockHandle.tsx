/*
 * Wraps the Tiptap drag handle around a grip icon hidden from screen readers, for the editor it is
 * given.
 */
import { DragHandle } from "@tiptap/extension-drag-handle-react";
import type { Editor } from "@tiptap/react";
import { GripVertical } from "lucide-react";

export const BlockHandle = ({ editor }: { editor: Editor }) => (
  <DragHandle editor={editor} className="flex h-5.5 w-5 cursor-grab items-center justify-center text-faint">
    <GripVertical aria-hidden className="size-3.5" />
  </DragHandle>
);
