import { createElement, Fragment, type ReactNode } from "react";
import { safeNoteUrl } from "@/core/markdown/addresses";
import { readCellLines } from "@/core/markdown/cell-lines";
import { showSigns } from "@/core/markdown/escapes";
import { hideEscaped, INLINE_TOKEN } from "@/core/markdown/read/inline";
import { withoutEscape } from "@/core/markdown/read/markdownToHtml";
import { splitRow } from "@/core/markdown/read/table";
import { noteImageDisplayUrl } from "../editor/image-addresses";

/** The pieces have no identity but their place. */
const inOrder = (type: string | typeof Fragment, pieces: ReactNode[]) =>
  createElement(
    type,
    null,
    // biome-ignore lint/suspicious/noArrayIndexKey: see above
    pieces.map((piece, at) => <Fragment key={at}>{piece}</Fragment>),
  );

function renderToken({ 0: text, groups }: RegExpExecArray): ReactNode {
  const { alt, image, label, link, boldItalic, bold, struck, code, italic } = groups ?? {};
  if (image && safeNoteUrl(image, true))
    return <img src={noteImageDisplayUrl(image.trim())} alt={showSigns(alt ?? "")} loading="lazy" />;
  if (label && link && safeNoteUrl(link))
    return (
      <a href={link.trim()} target="_blank" rel="noreferrer">
        {renderSigns(label)}
      </a>
    );
  if (boldItalic)
    return (
      <strong>
        <em>{renderSigns(boldItalic)}</em>
      </strong>
    );
  if (bold) return <strong>{renderSigns(bold)}</strong>;
  if (struck) return <s>{renderSigns(struck)}</s>;
  if (code) return <code>{showSigns(code)}</code>;
  return italic ? <em>{renderSigns(italic)}</em> : showSigns(text);
}

function renderSigns(text: string): ReactNode {
  const pieces: ReactNode[] = [];
  let position = 0;
  for (const match of text.matchAll(INLINE_TOKEN)) {
    pieces.push(showSigns(text.slice(position, match.index)), renderToken(match));
    position = match.index + match[0].length;
  }
  const rest = showSigns(text.slice(position));
  return position ? inOrder(Fragment, [...pieces, rest]) : rest;
}

const renderPreviewInline = (text: string) => renderSigns(hideEscaped(text));

function renderLine(line: string): ReactNode {
  const [heading, marks = ""] = /^(#{1,4}) /.exec(line) ?? [];
  if (heading)
    return createElement(
      `h${marks.length}`,
      { tabIndex: -1 },
      renderPreviewInline(line.slice(heading.length)),
    );
  const [item, tick, number] = /^(?:- \[([ xX])\]|-|(\d+\.)) /.exec(line) ?? [];
  if (item) {
    const Row = tick ? "label" : "div";
    return (
      <Row
        className="flex items-baseline gap-2"
        // By this a paste knows it as an item.
        data-note-list-item={tick ? undefined : number ? "ordered" : "unordered"}
      >
        {tick ? (
          <input type="checkbox" checked={tick !== " "} disabled />
        ) : (
          <span className="text-faint">{number ?? "•"}</span>
        )}
        <span className="min-w-0">{renderPreviewInline(line.slice(item.length))}</span>
      </Row>
    );
  }
  if (line.startsWith("> ")) return <blockquote>{renderPreviewInline(line.slice(2))}</blockquote>;
  if (/^\s*-{3,}\s*$/.test(line)) return <hr />;
  return line.trim() ? (
    <p className="whitespace-pre-wrap">{renderPreviewInline(withoutEscape(line))}</p>
  ) : null;
}

const renderCell = (cell = "") =>
  inOrder(
    Fragment,
    readCellLines(cell).flatMap((line, at) => [at > 0 && <br />, renderPreviewInline(line)]),
  );

function renderTable(header: string[], rows: string[][]): ReactNode {
  const row = (tag: string, cells: string[]) =>
    inOrder(
      "tr",
      header.map((_, at) => createElement(tag, null, renderCell(cells[at]))),
    );
  return (
    <div className="overflow-x-auto">
      <table>
        <thead>{row("th", header)}</thead>
        {inOrder(
          "tbody",
          rows.map((cells) => row("td", cells)),
        )}
      </table>
    </div>
  );
}

/** Signs of the content that are text may be hidden. */
export function renderPreviewBlocks(content: string): ReactNode {
  const lines = content.split(/\r?\n/);
  const blocks: ReactNode[] = [];
  let next = 0;
  function takeWhile(belongs: (line: string) => boolean) {
    const start = next;
    while (next < lines.length && belongs(lines[next] ?? "")) next += 1;
    return lines.slice(start, next);
  }
  while (next < lines.length) {
    const line = lines[next++] ?? "";
    const fence = /^`{3,}/.exec(line)?.[0];
    if (fence) {
      blocks.push(
        <pre>
          <code>{showSigns(takeWhile((code) => !code.startsWith(fence)).join("\n"))}</code>
        </pre>,
      );
      next += 1;
    } else if (/^\|?[^|]+\|/.test(line.trimStart()) && /^\|?\s*:?-{3}/.test(lines[next]?.trimStart() ?? "")) {
      next += 1;
      blocks.push(renderTable(splitRow(line), takeWhile((row) => row.includes("|")).map(splitRow)));
    } else blocks.push(renderLine(line));
  }
  return inOrder(Fragment, blocks);
}
