/*
 * Builds one HTML page from the exported notes. Each note's Markdown is rendered as in the
 * application, then withWholeLinks parses the result and rewrites its addresses, since relative
 * ones lead nowhere from a disk. notesAsHtml puts the articles into a page with its styles inside;
 * images stay on the server.
 */
import type { QuickNote } from "common/notes";
import { escapeHtml } from "common/text";
import { formatTimestamp } from "@/core/format/dates";
import { appUrl } from "@/core/host";
import { renderNoteMarkdown } from "../markdown/renderNoteMarkdown";
import { formatNoteTime } from "../stream/note-facts";

/**
 * The br rule hides line breaks right after block elements, which already end their line.
 */
const STYLE = `
body { max-width: 760px; margin: 0 auto; padding: 32px 18px; background: #f7f8f7; color: #1f2937; font: 16px/1.8 system-ui, "PingFang SC", sans-serif; overflow-wrap: anywhere }
h1 { font-size: 22px }
article { margin: 14px 0; padding: 20px; border-radius: 14px; background: #fff; box-shadow: 0 1px 3px #0000000d }
article:target { outline: 2px solid #c2410c }
time { display: block; margin-bottom: 10px; color: #6b7280; font-size: 12px }
.content :is(h1, h2, h3, h4) { margin: 0; font-size: 18px }
.content :is(h1, h2, h3, h4, hr, pre, blockquote, [data-note-list-item]) + br { display: none }
.content [data-note-list-item] { display: flex; gap: 8px }
.content blockquote { margin: 0; padding-left: 12px; border-left: 3px solid #e5e7eb; color: #4b5563 }
.content pre { margin: 8px 0; padding: 10px 14px; border-radius: 10px; background: #f3f4f6; white-space: pre-wrap }
.content img { display: block; max-width: 100%; height: auto; margin: 12px 0; border-radius: 10px }
.content a, .note-hashtag { color: #c2410c }
.note-hashtag span { white-space: nowrap }
footer { display: flex; flex-wrap: wrap; gap: 6px; margin-top: 12px }
footer span { padding: 2px 8px; border-radius: 999px; background: #fff7ed; color: #c2410c; font-size: 12px }
`;

/** Links of a rendered note lead on from a file on disk: to the server, to another note of the file or to the application. */
function withWholeLinks(html: string, exported: ReadonlySet<number>): string {
  // Its addresses are read against this page; nothing in it loads or runs.
  const page = new DOMParser().parseFromString(html, "text/html");
  // Created in the parsed page, yet its href resolves like the others there.
  const outside = (address: string) => {
    const link = page.createElement("a");
    link.href = address;
    link.target = "_blank";
    link.rel = "noopener noreferrer";
    return link;
  };
  // The property gives the resolved address, the attribute the written one, so this makes each
  // link whole. It must run before the note links are made: "#note-7" would otherwise turn into an
  // address of the application's page.
  for (const link of page.querySelectorAll("a")) link.setAttribute("href", link.href);
  for (const image of page.querySelectorAll("img")) {
    image.setAttribute("src", image.src);
    // The server shows an image to its owner, not to a file that asks for it. Then its name is what leads there.
    image.alt ||= "图片";
    // Links cannot be nested, so an image that already has one keeps it.
    if (image.closest("a")) continue;
    const link = outside(image.src);
    // The link takes the image's place before the image moves into it. The other way round, the
    // link would have to replace its own child, which throws.
    image.replaceWith(link);
    link.append(image);
  }
  // A rendered note link is a button that needs the application's script, so a real link takes
  // over its contents.
  for (const button of page.querySelectorAll<HTMLElement>("[data-note-link-id]")) {
    const id = Number(button.dataset.noteLinkId);
    const link = outside(new URL(appUrl(`/#/notes?note=${id}`), document.baseURI).href);
    link.append(...button.childNodes);
    // A note in this file is reached by the id of its article, in the same tab; others open in the
    // application.
    if (exported.has(id)) {
      link.setAttribute("href", `#note-${id}`);
      link.removeAttribute("target");
    }
    button.replaceWith(link);
  }
  return page.body.innerHTML;
}

export function notesAsHtml(notes: QuickNote[], now: Date): string {
  // All ids are gathered first, so that a note can link to one further down.
  const exported = new Set(notes.map(({ id }) => id));
  const articles = notes.map(({ id, created_at, content, tags }) => {
    // Tags and times go into the markup as text and need escaping; the content already comes back
    // as markup from the renderer.
    const labels = tags.map((tag) => `<span>#${escapeHtml(tag)}</span>`).join("");
    return `<article id="note-${id}">
<time>${escapeHtml(formatNoteTime(created_at))}</time>
<div class="content">${withWholeLinks(renderNoteMarkdown(content.trim()), exported)}</div>
${labels && `<footer>${labels}</footer>\n`}</article>`;
  });
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width,initial-scale=1">
<title>随手记导出</title>
<style>${STYLE}</style>
</head>
<body>
<h1>随手记</h1>
<p>导出 ${notes.length} 条 · ${formatTimestamp(now)}</p>
${articles.join("\n")}
</body>
</html>
`;
}
