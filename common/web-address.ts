import type { MarkdownConfig } from "@lezer/markdown";

const EMOJI = String.raw`\p{Emoji_Presentation}\p{Extended_Pictographic}`;
/** None of these stands in an address: blanks, unseen characters, emojis, quotes, the signs of a Chinese sentence. */
const OUTSIDE = String.raw`\s\p{C}${EMOJI}<>"\x60“”‘’…—、。，；：！？（）《》〈〉「」『』【】〔〕～`;

const WITHIN = [
  // Two of them are marks of Markdown.
  String.raw`(?!\*\*|~~)[^${OUTSIDE}()[\]]`,
  // A bracket belongs to the address that opens it, as in "https://zh.wikipedia.org/wiki/北京_(消歧义)".
  String.raw`\([^${OUTSIDE}()]*\)`,
  String.raw`\[[^${OUTSIDE}[\]]*\]`,
].join("|");

/**
 * The web addresses that stand in a text, for `matchAll` and `replace`: each without the sign that closes its sentence.
 * Every place that makes links of typed addresses finds them by this.
 */
export const WEB_ADDRESS = new RegExp(`https?://(?:${WITHIN})+(?<![.,;:!?'*~])`, "giu");

const HERE = new RegExp(WEB_ADDRESS.source, "iuy");

/** For the Markdown parser: its own idea of an address takes in the Chinese sentence that follows one. */
export const webAddresses: MarkdownConfig = {
  parseInline: [
    {
      name: "WebAddress",
      before: "Autolink",
      parse(context, _, from) {
        HERE.lastIndex = from - context.offset;
        const [address] = HERE.exec(context.text) ?? [];
        if (!address) return -1;
        return context.addElement(context.elt("URL", from, from + address.length));
      },
    },
  ],
};
