import { type Mark, PasteRule } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import { WEB_ADDRESS } from "common/web-address";

/** An address that says so itself. Other words with a dot may be files: "README.md", "main.py". */
export const isAddress = (text: string) => /^(?:https?:\/\/|www\.|[^\s@]+@)\S+$/i.test(text);

/** The framework's idea of a web address takes in the Chinese sentence that follows one. */
const findAddresses =
  (find: PasteRule["find"]): PasteRule["find"] =>
  (text) => {
    const web = [...text.matchAll(WEB_ADDRESS)].map(({ 0: href, index }) => ({
      index,
      text: href,
      data: { href },
    }));
    const others = (typeof find === "function" && find(text)) || [];
    return [...web, ...others.filter((found) => !/^https?:/i.test(found.text))];
  };

/** The one text that a paste consists of. */
function onlyText({ childCount, firstChild }: Pick<Node, "childCount" | "firstChild">): Node | undefined {
  if (childCount !== 1 || !firstChild) return undefined;
  return firstChild.isText ? firstChild : onlyText(firstChild);
}

/** Links that lead on to where they led before they were copied, also where their text looks like an address. */
export const withOwnAddresses = <Options, Storage>(link: Mark<Options, Storage>) =>
  link.extend({
    addPasteRules() {
      const { type } = this;
      const rules = this.parent?.() ?? [];
      return rules.map(
        (rule) =>
          new PasteRule({
            find: findAddresses(rule.find),
            handler(found) {
              const { from, to } = found.range;
              return found.state.doc.rangeHasMark(from, to, type) ? null : rule.handler(found);
            },
          }),
      );
    },
    addProseMirrorPlugins() {
      const { editor, type } = this;
      const linkSelected = new Plugin({
        props: {
          handlePaste({ state }, _event, { content }) {
            const pasted = onlyText(content);
            const mark = pasted && type.isInSet(pasted.marks);
            if (state.selection.empty || !mark || !isAddress(pasted.text ?? "")) return false;
            return editor.commands.setMark(type, mark.attrs);
          },
        },
      });
      return [linkSelected, ...(this.parent?.() ?? [])];
    },
  });
