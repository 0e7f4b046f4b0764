/*
 * Turns the text of an answer into React elements line by line. A fenced block is gathered whole,
 * and other lines are drawn one at a time. List depths come from a function that remembers the
 * rows above, so it has to be asked from top to bottom; the loop does this and hands the memoised
 * line a plain number. One pattern finds bold, code and links within a line, and a link is drawn
 * only if `resolveSafeLink` accepts its address.
 */
import { PLAIN_STARS } from "common/typed-markup";
import { memo, type ReactNode } from "react";
import { Link } from "react-router";
import { resolveSafeLink } from "../rules/resolveSafeLink";

export function SafeLink({ url, children }: { url: string; children: ReactNode }) {
  const link = resolveSafeLink(url);
  const look = "text-accent underline-offset-2 hover:underline";
  // An address that does not resolve leaves the label as plain text, so the words of the answer
  // are not lost.
  if (!link) return children;
  if (link.internal)
    return (
      <Link to={link.href} className={look}>
        {children}
      </Link>
    );
  return (
    <a href={link.href} target="_blank" rel="noreferrer" className={look}>
      {children}
    </a>
  );
}

/**
 * The groups are read by number below, so `PLAIN_STARS` must not capture anything itself. \x60 is
 * a backtick, which would end the template literal.
 */
const SPAN = new RegExp(
  String.raw`${PLAIN_STARS}|\*\*([^*]+)\*\*|\x60([^\x60\n]+)\x60|\[([^\]]+)\]\(((?:https?:\/\/|\/)[^)]+)\)`,
  "gu",
);

function renderInlineMarkdown(text: string) {
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const { 0: whole, 1: bold, 2: code, 3: label, 4: url = "", index } of text.matchAll(SPAN)) {
    // A match without a group is passed over and `end` stays where it was, so its signs come out
    // as text with the next slice.
    if (!bold && !code && !label) continue;
    pieces.push(text.slice(end, index));
    if (bold) pieces.push(<strong key={index}>{bold}</strong>);
    else if (code)
      pieces.push(
        <code key={index} className="rounded bg-hover px-1 text-[0.9em]">
          {code}
        </code>,
      );
    else
      pieces.push(
        <SafeLink key={index} url={url}>
          {label}
        </SafeLink>,
      );
    end = index + whole.length;
  }
  return [...pieces, text.slice(end)];
}

/**
 * Blanks must follow the sign: "7) 七" is a row with the number 7, while "-a" is not a row.
 */
const LIST_ROW = /^\s*(?:[-*+]|(\d+)[.)])\s+(.+)/;
const DEEPEST = 5;

/** How deep each line lies in a list, by the indents of the rows above it. Text without an indent ends the list. */
function createDepths() {
  let rows: number[] = [];
  return (line: string) => {
    const isRow = LIST_ROW.test(line);
    if (!isRow && /^\S/.test(line)) rows = [];
    // An empty line gives -1 and so depth 0, and it leaves `rows` alone: a gap does not end a
    // list. A tab counts as four blanks.
    const indent = line.replaceAll("\t", "    ").search(/\S/);
    // After rows at 0 and 3, a row at 6 has two outer ones and depth 2. If the next lies at 3,
    // only 0 is smaller, so its depth is 1 and the deeper rows are forgotten.
    const outer = rows.filter((each) => each < indent);
    if (isRow) rows = [...outer, indent];
    return Math.min(outer.length, DEEPEST);
  };
}

const indentedBy = (depth: number) => (depth > 0 ? { paddingLeft: `${depth * 1.5}rem` } : undefined);

/** While an answer streams, only its last line is drawn again. */
const Line = memo(({ line, depth }: { line: string; depth: number }) => {
  const [, signs, title = ""] = /^(#{1,4})\s+(.+)/.exec(line) ?? [];
  if (signs) {
    // One sign gives h2 and two give h3; three or four run past the list and fall back to h4.
    const Heading = (["h2", "h3"] as const)[signs.length - 1] ?? "h4";
    return (
      <Heading className={`pt-2 font-semibold ${Heading === "h2" ? "text-lg" : ""}`}>
        {renderInlineMarkdown(title)}
      </Heading>
    );
  }
  const [, digits, row] = LIST_ROW.exec(line) ?? [];
  if (row)
    return (
      <div className="flex gap-2" style={indentedBy(depth)}>
        <span className="min-w-4 shrink-0 text-center text-muted">{digits ? `${digits}.` : "•"}</span>
        <p className="min-w-0">{renderInlineMarkdown(row)}</p>
      </div>
    );
  if (line.startsWith("> "))
    return (
      <blockquote className="border-line-strong border-l-2 pl-3 text-muted">
        {renderInlineMarkdown(line.slice(2))}
      </blockquote>
    );
  if (/^\s*-{3,}\s*$/.test(line)) return <hr className="border-line" />;
  if (!line.trim()) return null;
  return (
    <p className="whitespace-pre-wrap" style={indentedBy(depth)}>
      {renderInlineMarkdown(depth > 0 ? line.trim() : line)}
    </p>
  );
});

/** A fence in a list row is indented with it, and so is its code. */
const FENCE = /^(\s*)```/;
/**
 * Cuts off blanks only. For a length of 3, five blanks before "- a" become two, while a line with
 * a single blank before its text loses just that one.
 */
const withoutIndent = (line: string, length: number) =>
  line.slice(0, length).trim() ? line.trimStart() : line.slice(length);

export function AnswerMarkdown({ text }: { text: string }) {
  const lines = text.split(/\r?\n/);
  const blocks: ReactNode[] = [];
  const depthOf = createDepths();
  for (let at = 0; at < lines.length; at++) {
    const start = at;
    // A fence at the margin gives an empty string and a line without a fence gives undefined,
    // hence the test against undefined below.
    const indent = FENCE.exec(lines[at] ?? "")?.[1];
    if (indent !== undefined) {
      const depth = indent ? depthOf(lines[at] ?? "") : 0;
      // A block opened at the margin ends only at a fence at the margin, so an indented one can
      // stand inside it as code. An indented block ends at either.
      const end = indent ? FENCE : /^```/;
      // Steps past the opening line before testing, or that line would close its own block. It
      // stops on the closing fence, which the loop's own step then skips; without one, as during
      // streaming, all the rest is code.
      do at++;
      while (at < lines.length && !end.test(lines[at] ?? ""));
      const code = lines.slice(start + 1, at).map((line) => withoutIndent(line, indent.length));
      blocks.push(
        <div key={start} style={indentedBy(depth)}>
          <pre className="overflow-x-auto rounded-lg bg-hover p-3 text-sm">
            <code>{code.join("\n")}</code>
          </pre>
        </div>,
      );
    } else blocks.push(<Line key={start} line={lines[at] ?? ""} depth={depthOf(lines[at] ?? "")} />);
  }
  return <div className="space-y-2 leading-7 [overflow-wrap:anywhere]">{blocks}</div>;
}
