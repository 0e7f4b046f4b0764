import { groupBy } from "common/groupBy";
import type { Run } from "./rowsOf";

/** From so many on, words of one width are no accident. */
const FEWEST_WORDS = 4;
/** The Latin letters of a Chinese font have one width too: half of its height. */
const HALF = 0.5;

/** A program that sets listings in narrower columns takes a little from the gaps between their signs. */
const NARROWER = 0.94;

/** The width that most of the signs have, and whether it is that of nearly all words. Few words do not tell. */
function widthOf(words: Map<string, number>) {
  const widths = [...words.values()].sort((first, second) => first - second);
  const usual = widths[Math.floor(widths.length * 0.95)] ?? 0;
  const alike = widths.filter((width) => width > usual * NARROWER && width < usual * 1.03);
  return { usual, isOne: widths.length < FEWEST_WORDS ? undefined : alike.length > widths.length * 0.9 };
}

/** The fonts in which all signs have one width. Many files do not mark them, or mark others, so their words decide. */
export function monospacedIn(runs: Run[], marked: Set<string>): Set<string> {
  const monospaced = new Set(marked);
  for (const [font, all] of groupBy(runs, (run) => run.font)) {
    const words = new Map(
      all.filter(({ text }) => /^[!-~]*[a-z]{2}[!-~]*$/i.test(text)).map((run) => [run.text, run.signWidth]),
    );
    const { usual, isOne } = widthOf(words);
    // Names in capitals are nearly as wide as each other in any font.
    const small = widthOf(new Map([...words].filter(([text]) => /[a-z]{2}/.test(text))));
    // In a Chinese font, too, all signs have one width. That of code may have a few Chinese ones.
    if (isOne && small.isOne && Math.abs(usual / HALF - 1) > 0.03) monospaced.add(font);
    else if (isOne === false || small.isOne === false || all.some(({ text }) => /\p{Script=Han}/u.test(text)))
      monospaced.delete(font);
  }
  return monospaced;
}
