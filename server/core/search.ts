/** What a search box asks for: every word, and what stands in quotes as a whole. Chinese quotes count too. */
export const searchTerms = (search: string): string[] =>
  [...search.toLowerCase().matchAll(/["“”]([^"“”]*)["“”]?|[^\s"“”]+/g)]
    .map(([word, phrase]) => (phrase ?? word).trim())
    .filter(Boolean);
