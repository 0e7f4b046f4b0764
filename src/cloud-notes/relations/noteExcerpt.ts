import { wordsOf } from "common/typed-markup";

export const noteExcerpt = (markdown: string) =>
  wordsOf(markdown)
    .replace(/[#>_`\-[\]\s]+/g, " ")
    .trim() || "还没有正文";
