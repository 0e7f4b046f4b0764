import type { ResolvedPos } from "@tiptap/pm/model";
import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/**
 * For `createSelectionBetween` of a rich editor. Chromium leaves the caret before the first letter of a new line when
 * that is typed before the line has been painted, and the next letter would then come before it.
 */
export function caretAfterTyping({ state }: EditorView, $anchor: ResolvedPos, $head: ResolvedPos) {
  const { empty, $from } = state.selection;
  const wasEmptyLine = empty && $from.parent.isTextblock && $from.parent.content.size === 0;
  const isBeforeText = $anchor.pos === $from.pos && $head.pos === $from.pos && $head.parent.content.size > 0;
  return wasEmptyLine && isBeforeText ? TextSelection.create($head.node(0), $head.end()) : null;
}
