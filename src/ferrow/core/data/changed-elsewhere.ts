/**
 * Whether the stored text is another device's: neither what the editing here began from, nor what this editor has sent
 * since, perhaps without an answer.
 */
export const isForeign = (stored: string, own: string, known: string[] | undefined) =>
  known !== undefined && stored !== own && !known.includes(stored);
