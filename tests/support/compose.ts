import type { Page } from "@playwright/test";

/**
 * Types through an input method: the text stands in the focused field but is still being composed, until the
 * returned function is called.
 */
export async function compose(page: Page, text: string) {
  const session = await page.context().newCDPSession(page);
  await session.send("Input.imeSetComposition", {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  });
  return () => session.send("Input.insertText", { text });
}
