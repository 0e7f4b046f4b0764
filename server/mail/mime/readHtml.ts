import { Tokenizer } from "htmlparser2";

const UNSEEN = new Set(["script", "style", "title", "template"]);
const BLOCKS = /^(p|div|tr|li|h[1-6]|blockquote|pre|table|ul|ol|dt|dd|hr|section|article|header|footer)$/;
const ignore = () => {};

/** Whether a tag ends the line before it. */
export const isBlock = (tag: string) => BLOCKS.test(tag);

interface HtmlReader {
  onText(text: string): void;
  onTag(name: string, opens: boolean): void;
  /** Of the tag that was opened last. */
  onAttribute?(name: string, value: string): void;
}

/** Tells piece by piece of what is seen of the HTML. It keeps no stack of open tags, so no nesting slows it down. */
export function readHtml(html: string, { onText, onTag, onAttribute }: HtmlReader) {
  let unseen: string | undefined;
  let [attribute, value] = ["", ""];

  function takeTag(start: number, end: number, opens: boolean) {
    const name = html.slice(start, end).toLowerCase();
    if (unseen) unseen = !opens && name === unseen ? undefined : unseen;
    else if (opens && UNSEEN.has(name)) unseen = name;
    else onTag(name, opens);
  }

  const tokenizer = new Tokenizer(
    { decodeEntities: true },
    {
      ontext: (start, end) => unseen || onText(html.slice(start, end)),
      ontextentity: (codePoint) => unseen || onText(String.fromCodePoint(codePoint)),
      onopentagname: (start, end) => takeTag(start, end, true),
      onclosetag: (start, end) => takeTag(start, end, false),
      onattribname(start, end) {
        [attribute, value] = [html.slice(start, end).toLowerCase(), ""];
      },
      onattribdata(start, end) {
        if (onAttribute) value += html.slice(start, end);
      },
      onattribentity(codePoint) {
        value += String.fromCodePoint(codePoint);
      },
      onattribend: () => unseen || onAttribute?.(attribute, value),
      onend: ignore,
      oncdata: ignore,
      oncomment: ignore,
      ondeclaration: ignore,
      onopentagend: ignore,
      onprocessinginstruction: ignore,
      onselfclosingtag: ignore,
    },
  );
  tokenizer.write(html);
  tokenizer.end();
}
