import type { SourceLine } from "./keepSource";
import type { Line } from "./lines";

type Signs = Pick<Line, "indent" | "sign">;

const widthOf = ({ indent }: Signs) => indent.replaceAll("\t", "  ").length;

/** For each line the one that it follows in its list, or stands below. */
const nesting = (lines: Signs[]) =>
  lines.map((line, at) => {
    let above = at - 1;
    while (above >= 0 && widthOf(lines[above] ?? line) > widthOf(line)) above -= 1;
    return `${above} ${widthOf(lines[above] ?? line) === widthOf(line)}`;
  });

/** What stands before the texts of a block, as it stood in the source. A new line has that of the line above it. */
export function keepSigns(lines: Line[], origins: (SourceLine | undefined)[]): string[] {
  const hasItsShape = lines.every(({ indent }, at) => indent === origins[at]?.indent);
  let kept: Signs[] = [];
  lines.forEach((line, at) => {
    const origin = origins[at];
    const above = { ...lines[at - 1], source: kept[at - 1] };
    const isRenumbered = !hasItsShape && /^\d/.test(line.sign);
    const indent = [origin, above].find((other) => other?.indent === line.indent)?.source?.indent;
    const sign = !isRenumbered && (origin ?? above).sign === line.sign && (origin ?? above).source?.sign;
    kept.push({ indent: indent ?? line.indent, sign: sign || line.sign });
  });
  // Indents of different widths may say something else once the list has another shape.
  if (!hasItsShape && nesting(kept).join() !== nesting(lines).join()) kept = lines;
  return kept.map(({ indent, sign }) => indent + sign);
}
