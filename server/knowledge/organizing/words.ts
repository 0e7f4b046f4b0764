/** Enough to tell what a text is about, and few enough to keep for every page. */
const READ_LENGTH = 1500;
const MOST_WORDS = 150;

let segmenter: Intl.Segmenter | undefined;

/** The distinct words at the beginning of a text. Chinese has no spaces, and its single characters say little. */
export function wordsOf(text: string): string[] {
  segmenter ??= new Intl.Segmenter("zh", { granularity: "word" });
  const words = new Set<string>();
  for (const { segment, isWordLike } of segmenter.segment(text.slice(0, READ_LENGTH).toLowerCase())) {
    if (isWordLike && segment.length > 1) words.add(segment);
    if (words.size === MOST_WORDS) break;
  }
  return [...words];
}

interface Worded {
  title: string;
  /** Joined by spaces. */
  words: string;
}

export const isSameTitle = (first: string, second: string) =>
  first.trim().toLowerCase() === second.trim().toLowerCase();

/** A page of the same title first, then by the share of words in common. */
export function nearestFirst<Page extends Worded>(pages: Page[], card: { title: string; content: string }) {
  const wanted = new Set(wordsOf(`${card.title}\n${card.content}`));
  return pages
    .map((page) => {
      const words = page.words.split(" ");
      const shared = words.filter((word) => wanted.has(word)).length;
      const nearness = isSameTitle(page.title, card.title)
        ? 2
        : shared / (words.length + wanted.size - shared);
      return { page, nearness };
    })
    .sort((first, second) => second.nearness - first.nearness)
    .map(({ page }) => page);
}
