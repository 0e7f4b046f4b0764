import { createPace } from "../../core/createPace";

/** Up to the same marks at which a long text is cut, so that it may have been cut elsewhere the last time. */
function* sentencesOf(text: string) {
  for (const [sentence] of text.matchAll(/(?:(?![.!?] )[^\n。！？])+/gu)) {
    const words = sentence.replace(/^[”’」』）\s]+|\s+$/g, "");
    if (/[\p{L}\p{N}]/u.test(words)) yield words;
  }
}

/** The returned function tells whether a piece of text says anything that none of the earlier texts says. */
export async function findNews(earlier: string[]) {
  const pace = createPace();
  const known = new Set<string>();
  for (const text of earlier)
    for (const sentence of sentencesOf(text)) {
      if (pace.isDue()) await pace.giveWay();
      known.add(sentence);
    }
  return (text: string) => {
    for (const sentence of sentencesOf(text)) if (!known.has(sentence)) return true;
    return false;
  };
}
