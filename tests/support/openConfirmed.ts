import type { Page } from "@playwright/test";

/** For a test that cuts the line at once: a check of the session that is cut off signs out. */
export async function openConfirmed(page: Page, address: string) {
  const confirmed = page.waitForResponse("**/api/auth/me");
  await page.goto(address);
  await (await confirmed).finished();
}
