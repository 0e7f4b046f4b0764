import { withoutMarkup } from "common/typed-markup";

export const noteExcerpt = (markdown: string) =>
  withoutMarkup(markdown)
    .replace(/[#>_`\-[\]\s]+/g, " ")
    .trim() || "还没有正文";
