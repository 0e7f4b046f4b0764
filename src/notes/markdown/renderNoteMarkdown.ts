import { escapeHtml } from "common/text";
import { replaceMarkup, type Sign } from "common/typed-markup";
import { WEB_ADDRESS } from "common/web-address";
import { NOTE_IMAGE, NOTE_LINK, safeNoteImageUrl, safeNoteLinkUrl, TEXT_LINK } from "./links";

const TAGS: Record<Sign, string[]> = {
  "***": ["em", "strong"],
  "**": ["strong"],
  "~~": ["del"],
  "*": ["em"],
};

/**
 * The HTML of a quick note for every place that shows one: a fixed sequence of replacements, no full Markdown.
 *
 * A finished piece of HTML is set aside and leaves a mark in the text, made of two characters that text never holds
 * (they are taken out first). So later replacements see text alone, and no tag or attribute can be broken open.
 */
export function renderNoteMarkdown(markdown: string): string {
  const pieces: { html: string; source: string }[] = [];
  const setAside = (html: string, source = "") => `\uFDD0${pieces.push({ html, source }) - 1}\uFDD1`;
  const putBack = (text: string, kind: "html" | "source") =>
    text.replace(/\uFDD0(\d+)\uFDD1/g, (_, index) => pieces[Number(index)]?.[kind] ?? "");
  const element = (open: string, content: string, name = open) =>
    setAside(`<${open}>`) + content + setAside(`</${name}>`);

  let text = markdown.replace(/[\uFDD0\uFDD1]/g, "").replace(/\r\n?/g, "\n");

  text = setFencesAside(text, setAside)
    .replace(NOTE_IMAGE, (source, alt, address, at, whole) => {
      const url = safeNoteImageUrl(address);
      if (!url) return source;
      const shownAlt = escapeHtml(putBack(alt, "source"));
      const ends = lineEndClass(whole, at + source.length);
      return setAside(`<img${ends} src="${escapeHtml(url)}" alt="${shownAlt}" loading="lazy" />`, source);
    })
    .replace(/`([^`\n]+)`/g, (_, code) =>
      setAside(`<code>${escapeHtml(putBack(putBack(code, "source"), "source"))}</code>`),
    );

  const link = (url: string, label: string) =>
    element(`a href="${escapeHtml(url)}" target="_blank" rel="noopener noreferrer"`, label, "a");
  // Inside a link's own text an address is no link of its own.
  const unlinked = (label: string) => label.replaceAll("://", () => setAside("://"));
  text = replaceMarkup(text, (sign, words) =>
    TAGS[sign].reduceRight((inner, tag) => element(tag, inner), words),
  )
    .replace(TEXT_LINK, (source, label, address) => {
      const url = safeNoteLinkUrl(address);
      return url ? link(url, unlinked(label)) : source;
    })
    .replace(NOTE_LINK, (_, id, label) =>
      element(
        `button type="button" data-note-link-id="${id}"`,
        label ? unlinked(label) : setAside(`笔记 #${id}`),
        "button",
      ),
    )
    .replace(WEB_ADDRESS, (address) => link(address, address));

  text = escapeHtml(text)
    // The "&" belongs to an escaped apostrophe. The first letter has an element with the sign, so that no line ends
    // between them.
    .replace(/(?<!&)(#[\p{L}\p{N}_/-])([\p{L}\p{N}_/-]*)/gu, (_, start, rest) =>
      element('span class="note-hashtag"', element("span", start) + rest, "span"),
    );

  for (const level of [4, 3, 2, 1]) {
    text = text.replace(new RegExp(`^#{${level}}[ \\t]+(.+)$`, "gm"), (_, rest) =>
      element(`h${level}`, rest),
    );
  }
  text = text
    .replace(/^&gt;[ \t]?(.+)$/gm, (_, rest) => element("blockquote", rest))
    .replace(/^(?:-{3,}|\*{3,}|_{3,})[ \t]*$/gm, () => setAside("<hr />"))
    .replace(/^[ \t]*[-+*][ \t]+(.+)$/gm, (_, rest) => listLine("unordered", "•", rest))
    .replace(/^[ \t]*(\d+)[.)][ \t]+(.+)$/gm, (_, number, rest) => listLine("ordered", `${number}.`, rest));

  return putBack(text.replaceAll("\n", "<br />"), "html");

  function listLine(kind: string, marker: string, rest: string) {
    const content = element("span", marker) + element("span", rest);
    return element(`div data-note-list-item="${kind}"`, content, "div");
  }
}

function setFencesAside(text: string, setAside: (html: string, source: string) => string) {
  const [before = "", ...rest] = text.split("```");
  let result = before;
  for (let at = 0; at < rest.length; at += 2) {
    const inside = rest[at] ?? "";
    const after = rest[at + 1];
    if (after === undefined) return `${result}\`\`\`${inside}`;
    const code = inside.replace(/^[\w+-]*\n?/, "").replace(/\n$/, "");
    result +=
      setAside(
        `<pre${lineEndClass(after, 0)}><code>${escapeHtml(code)}</code></pre>`,
        `\`\`\`${inside}\`\`\``,
      ) + after;
  }
  return result;
}

/** Marks a block that ends its line, so that the style sheet can leave out the break after it. */
const lineEndClass = (text: string, at: number) => (text[at] === "\n" ? ' class="note-line-end"' : "");
