import type { ResolvedPos } from "@tiptap/pm/model";
import { TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/**
 * For `createSelectionBetween` of a rich editor. Chromium leaves the caret before the first letter of a new line when
 * that is typed before the line has been painted, and the next letter would then come before it. An input method keeps its
 * own caret in a word under way, and some end the word when it is moved.
 */
export function caretAfterTyping({ state, composing }: EditorView, $anchor: ResolvedPos, $head: ResolvedPos) {
  const { empty, $from } = state.selection;
  const wasEmptyLine = empty && $from.parent.isTextblock && $from.parent.content.size === 0;
  const isBeforeText = $anchor.pos === $from.pos && $head.pos === $from.pos && $head.parent.content.size > 0;
  return wasEmptyLine && isBeforeText && !composing ? TextSelection.create($head.node(0), $head.end()) : null;
}
