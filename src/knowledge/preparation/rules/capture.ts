/** The texts of the form for new material. */
export const NOTHING_CAPTURED = { pasted: "", title: "", link: "", content: "" };

export type CapturedTexts = typeof NOTHING_CAPTURED;

/**
 * Fills the form with what was found in the pasted text, in place of what an earlier reading had `foundBefore`. A title
 * and a link that the user has typed stay, and the found text follows below a typed one.
 */
export function withFound(
  form: CapturedTexts,
  foundBefore: CapturedTexts,
  found: CapturedTexts,
): CapturedTexts {
  const typed = (name: keyof CapturedTexts) =>
    form[name].trim() && form[name] !== foundBefore[name] ? form[name] : "";
  const content = typed("content");
  return {
    pasted: form.pasted,
    title: typed("title") || found.title,
    link: typed("link") || found.link,
    content: content.includes(found.content)
      ? content
      : [content, found.content].filter(Boolean).join("\n\n"),
  };
}
