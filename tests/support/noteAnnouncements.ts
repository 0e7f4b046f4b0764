import type { Page } from "@playwright/test";

/**
 * Writes down, from the next load of the page on, what a screen reader is told. Not every browser passes on a region
 * that comes with its text, so only what comes into one that stands counts.
 */
export async function noteAnnouncements(page: Page) {
  await page.addInitScript(() => {
    const told: (string | null)[] = [];
    Object.assign(window, { told });
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes)
        if (target instanceof Element && target.matches('[role="status"]'))
          told.push(...Array.from(addedNodes, (node) => node.textContent));
    }).observe(document, { subtree: true, childList: true });
  });
  return () => page.evaluate(() => (window as unknown as { told: string[] }).told);
}
