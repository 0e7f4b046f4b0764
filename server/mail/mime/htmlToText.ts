import { onOneLine } from "common/text";
import { Tokenizer } from "htmlparser2";

const UNSEEN = new Set(["script", "style", "title", "template"]);
const BLOCKS = /^(p|div|tr|li|h[1-6]|blockquote|pre|table|ul|ol|dt|dd|hr|section|article|header|footer)$/;
const ignore = () => {};

/** What a reader sees of the HTML, line by line. It keeps no stack of open tags, so no nesting slows it down. */
export function htmlToText(html: string): string {
  const lines: string[] = [];
  let line = "";
  let unseen: string | undefined;
  let preformatted = false;

  function endLine(evenIfEmpty = false) {
    const text = preformatted ? line : onOneLine(line);
    if (text || (evenIfEmpty && lines.at(-1))) lines.push(text);
    line = "";
  }
  function onTag(start: number, end: number, opens: boolean) {
    const name = html.slice(start, end).toLowerCase();
    if (unseen) unseen = !opens && name === unseen ? undefined : unseen;
    else if (opens && UNSEEN.has(name)) unseen = name;
    else if (name === "br") endLine(true);
    else if (name === "td" || name === "th") line += " ";
    else if (BLOCKS.test(name)) endLine();
    if (name === "pre") preformatted = opens;
  }

  const tokenizer = new Tokenizer(
    { decodeEntities: true },
    {
      ontext(start, end) {
        if (!unseen) line += html.slice(start, end);
      },
      ontextentity(codePoint) {
        if (!unseen) line += String.fromCodePoint(codePoint);
      },
      onopentagname: (start, end) => onTag(start, end, true),
      onclosetag: (start, end) => onTag(start, end, false),
      onend: () => endLine(),
      onattribdata: ignore,
      onattribentity: ignore,
      onattribend: ignore,
      onattribname: ignore,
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
  return lines.join("\n").trim();
}
