/**
 * Fails when a stylesheet of the page is missing: without it the client is a heap of text. The browser told of it
 * before the start-up watchdog listened, but the watchdog hears of this failure.
 */
export function expectStyles() {
  const own = document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"][href^="/assets/"]');
  for (const { sheet, href } of own) {
    if (!sheet?.cssRules.length) throw new Error(`Did not load: ${href}`);
  }
}
