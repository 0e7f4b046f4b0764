import { groupBy } from "common/groupBy";
import type { Run } from "./rowsOf";

/** From so many on, words of one width are no accident. */
const FEWEST_WORDS = 4;
/** The Latin letters of a Chinese font have one width too: half of its height. */
const HALF = 0.5;

const isNear = (width: number, other: number) => Math.abs(width / other - 1) < 0.03;

/** The fonts in which all signs have one width. Many files do not mark them, or mark others, so their words decide. */
export function monospacedIn(runs: Run[], marked: Set<string>): Set<string> {
  const monospaced = new Set(marked);
  for (const [font, all] of groupBy(runs, (run) => run.font)) {
    const words = new Map(
      all.filter(({ text }) => /^[!-~]*[a-z]{2}[!-~]*$/i.test(text)).map((run) => [run.text, run.signWidth]),
    );
    const widths = [...words.values()].sort((first, second) => first - second);
    const usual = widths[Math.floor(widths.length / 2)] ?? 0;
    const areAlike = widths.filter((width) => isNear(width, usual)).length > widths.length * 0.9;
    // In a Chinese font, too, all signs have one width.
    if (all.some(({ text }) => /\p{Script=Han}/u.test(text))) monospaced.delete(font);
    else if (widths.length < FEWEST_WORDS) continue;
    else if (!areAlike) monospaced.delete(font);
    else if (!isNear(usual, HALF)) monospaced.add(font);
  }
  return monospaced;
}
