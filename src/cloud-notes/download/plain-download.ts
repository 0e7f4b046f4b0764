/**
 * Holds the result that both kinds of download share, and the helpers that need neither a Markdown
 * parser nor an archive library. With them a caller can tell cheaply whether the heavier code is
 * worth loading.
 */
export interface CloudNoteDownload {
  blob: Blob;
  filename: string;
  imageCount: number;
  /** Images of other sites that did not arrive and keep their address. */
  externalFailures: number;
}

export const hasImageTag = (text: string) => /<img\b/i.test(text);
/**
 * Code that contains "![" counts too, so true only means that a parse is worthwhile.
 */
export const mayShowImages = (markdown: string) => markdown.includes("![") || hasImageTag(markdown);

export const oneLine = (text: string) => text.replace(/[\r\n]+/g, " ");

export const plainDownload = (
  markdown: string,
  filename: string,
  externalFailures = 0,
): CloudNoteDownload => ({
  blob: new Blob([markdown], { type: "text/markdown;charset=utf-8" }),
  filename,
  imageCount: 0,
  externalFailures,
});
