/*
 * Completes a stock phrase begun in a paragraph. The plugin state holds the missing rest as a
 * string, empty when there is nothing to offer. A change of the text computes it anew, the
 * decoration puts it on the paragraph as an attribute, and Tab inserts it.
 */
import { Extension } from "@tiptap/core";
import { type EditorState, Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";

const PHRASES = [
  "Hi there,",
  "Hello,",
  "Dear",
  "Greetings,",
  "Good morning,",
  "Good afternoon,",
  "Good evening,",
  "Best regards,",
  "Kind regards,",
  "Sincerely,",
  "Thanks,",
  "Thank you,",
  "Cheers,",
  "I hope this email finds you well.",
  "I look forward to hearing from you.",
  "Please let me know if you have any questions.",
];

/** The rest of the phrase with which the caret's line begins. */
function restOfPhrase({ selection: { empty, $from } }: EditorState) {
  const { parent, parentOffset } = $from;
  // Only a bare caret at the very end of a paragraph counts, since the rest is inserted at the
  // caret.
  if (!empty || parent.type.name !== "paragraph" || parentOffset < parent.content.size) return "";
  const typed = parent.textContent.toLowerCase();
  if (typed.length < 2) return "";
  // The first match in the list wins: "good" gives " morning,", and only "good a" reaches "
  // afternoon,". A phrase typed in full leaves an empty rest.
  return PHRASES.find((phrase) => phrase.toLowerCase().startsWith(typed))?.slice(typed.length) ?? "";
}

const offered = new PluginKey<string>("phraseCompletion");

/** Offers a usual phrase in grey; Tab takes it. The letters of an input method are offered nothing. */
export const PhraseCompletion = Extension.create({
  name: "phraseCompletion",
  addKeyboardShortcuts: () => ({
    Tab({ editor: { state, view } }) {
      const rest = offered.getState(state);
      if (rest) view.dispatch(state.tr.insertText(rest));
      // False when nothing is offered, so that Tab goes on to other bindings, such as the
      // indenting of list items.
      return Boolean(rest);
    },
  }),
  addProseMirrorPlugins: () => [
    new Plugin<string>({
      key: offered,
      state: {
        init: () => "",
        apply(change, rest, _before, state) {
          if (change.docChanged)
            return change.getMeta("composition") === undefined ? restOfPhrase(state) : "";
          // Moving the caret withdraws the offer until the next change of the text. Transactions
          // that touch neither text nor selection keep it.
          return change.selectionSet ? "" : rest;
        },
      },
      props: {
        decorations(state) {
          const rest = offered.getState(state);
          if (!rest) return null;
          const { $from } = state.selection;
          // A node decoration must span exactly one node, hence the positions just outside the
          // paragraph.
          const line = Decoration.node($from.before(), $from.after(), { "data-completion": rest });
          return DecorationSet.create(state.doc, [line]);
        },
      },
    }),
  ],
});
