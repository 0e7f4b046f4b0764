export const noteExcerpt = (markdown: string) =>
  markdown.replace(/[#>*_`\-[\]\s]+/g, " ").trim() || "还没有正文";
