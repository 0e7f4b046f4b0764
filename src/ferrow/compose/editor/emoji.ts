import { Extension } from "@tiptap/core";
import { closeHistory } from "@tiptap/pm/history";
import { Plugin } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/** The table is large: it is fetched when something is typed that may stand in it. */
const loadTable = () => import("./emoji-table").catch(() => undefined);

/** Apart from other text, since "1:100:2", "key:id:3" and "fe80::1:ab:cd" are none. */
const SHORTCODE = /(?<!\S):(?!\d+:)([\w+-]+):/g;
const LAST_SHORTCODE = /(?<!\S):(?!\d+:)([\w+-]+):$/;
/** Only those that are nothing else. "8)" is a number, "D:" a drive, "<3" fewer than three. */
const LAST_EMOTICON = /(?:^|\s)(:'?[()D]|;\)|[:;][Pp]) $/;

/** Gives what replaces the shortcodes of a text, if this text has any. */
export async function shortcodeReplacer(text: string) {
  const table = text.search(SHORTCODE) >= 0 && (await loadTable());
  if (!table) return undefined;
  return (current: string) => current.replace(SHORTCODE, (typed, name) => table.emojiNamed(name) ?? typed);
}

/** `end` is where `before` ends once the key has been taken. */
async function replaceTyped(view: EditorView, before: string, end: number) {
  const [shortcode, name] = LAST_SHORTCODE.exec(before) ?? [];
  const typed = shortcode ?? LAST_EMOTICON.exec(before)?.[1];
  if (!typed) return;
  const table = await loadTable();
  const emoji = name ? table?.emojiNamed(name) : table?.emojiOfEmoticon(typed);
  if (!emoji || view.isDestroyed || view.composing || !view.editable) return;
  const to = shortcode ? end : end - 1;
  const { doc, tr } = view.state;
  if (to > doc.content.size || doc.textBetween(to - typed.length, to) !== typed) return;
  view.dispatch(closeHistory(tr.insertText(emoji, to - typed.length, to)));
}

/** Turns ":smile:" and ":) " into emoji. They are plain text, which every mail program shows. */
export const TypedEmoji = Extension.create({
  name: "typedEmoji",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput(view, from, _to, text) {
          const place = view.state.doc.resolve(from);
          if (place.parent.type.spec.code || place.marks().some(({ type }) => type.spec.code)) return;
          const before = place.parent.textBetween(
            Math.max(0, place.parentOffset - 60),
            place.parentOffset,
            "",
            "\n",
          );
          replaceTyped(view, before + text, from + text.length);
        },
      },
    }),
  ],
});
