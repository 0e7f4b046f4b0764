import { InputRule } from "@tiptap/core";
import { Typography } from "@tiptap/extension-typography";

const QUOTES: Record<string, string> = { '"': "“”", "'": "‘’" };

/** Chinese has no blank before a quotation, by which the common rules would know that it begins. */
function openingQuote(text: string) {
  const [sign = ""] = /(?<=[\p{Script=Han}\u3000-\u303f\uff00-\uffef])["']$/u.exec(text) ?? [];
  const [opening = "", closing = ""] = QUOTES[sign] ?? "";
  if (!sign || text.lastIndexOf(opening) > text.lastIndexOf(closing)) return null;
  return { index: text.length - 1, text: sign, data: { opening } };
}

/** In code and in addresses every sign counts: "`npm i --save", "https://a.cn/x--y". */
const isVerbatim = (line: string) =>
  line.split("`").length % 2 === 0 || /(?:\]\(|https?:\/\/)[^\s)]*$/.test(line);

export const NoteTypography = Typography.extend({
  addInputRules() {
    const quotes = new InputRule({
      find: openingQuote,
      handler: ({ state, range, match }) =>
        void state.tr.insertText(match.data?.opening, range.from, range.to),
    });
    return [quotes, ...(this.parent?.() ?? [])].map(
      (rule) =>
        new InputRule({
          ...rule,
          handler(found) {
            const { parent, parentOffset } = found.state.doc.resolve(found.range.from);
            const before = parent.textBetween(0, parentOffset, undefined, "\ufffc");
            return isVerbatim(before) ? null : rule.handler(found);
          },
        }),
    );
  },
});
