import { cutText } from "common/text";
import { type ComponentProps, type ReactNode, useMemo } from "react";
import { classes } from "@/core/ui";

const PART_LENGTH = 16_000;

/** Lays a long text out in parts, cut after what `cut` gives of the rest. */
function inParts(text: string, cut: (rest: string) => string, draw: (part: string, at: number) => ReactNode) {
  const parts: ReactNode[] = [];
  for (let at = 0; at < text.length; ) {
    const part = cut(text.slice(at));
    parts.push(draw(part, at));
    at += part.length;
  }
  return parts;
}

const wholeLines = (text: string) => text.slice(0, text.indexOf("\n", PART_LENGTH) + 1 || undefined);

/** The browser breaks a line without end several times faster where it comes in pieces. */
const inPieces = (line: string) =>
  inParts(
    line,
    (rest) => cutText(rest, PART_LENGTH),
    (piece, at) => <span key={at}>{piece}</span>,
  );

/** Only what is in sight of it is laid out. About 40 characters stand on a line. */
const inLines = (text: string) =>
  inParts(text, wholeLines, (part, at) => (
    <div
      key={at}
      className="[content-visibility:auto]"
      style={{ containIntrinsicBlockSize: `auto ${Math.ceil(part.length / 40)}lh` }}
    >
      {part.length > 2 * PART_LENGTH ? inPieces(part) : part}
    </div>
  ));

interface PlainTextProps extends ComponentProps<"div"> {
  children: string;
}

/** The text of a source, card or version as it is, with its line breaks. */
export function PlainText({ className, children, ...rest }: PlainTextProps) {
  const shown = useMemo(() => (children.length > PART_LENGTH ? inLines(children) : children), [children]);
  return (
    <div {...rest} className={classes("wrap-anywhere whitespace-pre-wrap text-base leading-7", className)}>
      {shown}
    </div>
  );
}
