import type { FrameLocator, Page } from "@playwright/test";
import type { Account, Backend } from "./backend";

/** A demonstration mailbox: "demo" begins with believable mail, any other name with the notice alone. */
export const connectMailbox = (backend: Backend, account: Account, name = "demo") =>
  backend.lever<{ id: number; address: string }>("mail/connect", { user: account.user.id, name });

/** The address that opens the mail session, in this page's browser alone. */
export async function launchAddress(page: Page, { origin }: Backend, { token }: Account): Promise<string> {
  const headers = { Authorization: `Bearer ${token}` };
  return (await (await page.request.post(`${origin}/api/mail/webmail/launch`, { headers })).json()).url;
}

/** The mail client as a page of its own, at a path below "/ferrow". */
export async function openMailClient(page: Page, backend: Backend, account: Account, path = "/mail/unified") {
  // Leaves the session's cookie in the browser.
  await page.request.get(await launchAddress(page, backend, account));
  await page.goto(`/ferrow${path}`);
}

/** The mail client inside the workspace, as its user meets it. */
export async function openMailFrame(page: Page) {
  await page.goto("/#/mail/inbox");
  return page.getByTitle("邮箱功能").contentFrame();
}

export const threadRows = (page: Page | FrameLocator) => page.locator("#mail-list [data-thread-id]");

/** The inputs of one procedure, as they leave. */
export function callsOf(page: Page, procedure: string) {
  const inputs: Record<string, unknown>[] = [];
  page.on("request", (request) => {
    if (request.url().endsWith(`/trpc/${procedure}`)) inputs.push(request.postDataJSON().json);
  });
  return inputs;
}
