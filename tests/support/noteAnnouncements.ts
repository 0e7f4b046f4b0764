import type { Page } from "@playwright/test";

/**
 * Writes down, from the next load of the page on, what a screen reader is told. Not every browser passes on a region
 * that comes with its text, so only what comes into one that stands counts.
 */
export async function noteAnnouncements(page: Page, regions = '[role="status"]') {
  await page.addInitScript((regions) => {
    const told: (string | null)[] = [];
    Object.assign(window, { told });
    new MutationObserver((changes) => {
      for (const { type, target, addedNodes } of changes) {
        const isShown = type === "attributes" && !(target as HTMLElement).inert;
        const region = isShown ? target.parentElement : target;
        if (region instanceof Element && region.matches(regions))
          told.push(...Array.from(isShown ? [target] : addedNodes, (node) => node.textContent));
      }
    }).observe(document, { subtree: true, childList: true, attributeFilter: ["inert"] });
  }, regions);
  return () => page.evaluate(() => (window as unknown as { told: string[] }).told);
}
