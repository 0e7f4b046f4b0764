/*
 * Checks that views and clicks are sent as usage events while recording is on, and that clearing
 * them starts a new generation. The test collects what the page sends, moves a fake clock so that
 * batches go out, and compares entries such as "4 habits view".
 */
import type { UsageEvent, UsageSettings } from "common/usage";
import { expect, test } from "./support/test";

test("the use of the client is recorded while the user wants it, and forgotten when cleared", async ({
  page,
  backend,
  account,
}) => {
  const { generation } = await backend.call<UsageSettings>(
    account,
    "/usage/settings",
    { enabled: true },
    "PUT",
  );
  const sent: string[] = [];
  page.on("request", (request) => {
    if (!request.url().endsWith("/api/usage/events")) return;
    const batch: { generation: number; events: UsageEvent[] } = request.postDataJSON();
    sent.push(...batch.events.map(({ module, action }) => `${batch.generation} ${module} ${action}`));
  });
  // Call it before the step that causes the reading, or the response may pass unnoticed.
  const settingsRead = () => page.waitForResponse((response) => response.url().endsWith("/usage/settings"));

  /** A round is left out while the batch before it is on its way, so one is not always enough. */
  const expectSent = (...entries: string[]) =>
    expect
      .poll(async () => {
        // The page's timers stand on the installed clock, so every poll moves them by five
        // seconds.
        await page.clock.fastForward(5000);
        return sent;
      })
      .toEqual(expect.arrayContaining(entries));

  // Installed before the page loads, so that its timers are made on this clock.
  await page.clock.install();
  await page.goto("/#/habits");
  const collapse = page.getByRole("button", { name: "收起侧边栏" });
  await expect(collapse).toBeVisible();
  // Clicks count only once the client knows that they are wanted.
  await expectSent(`${generation} habits view`);
  await collapse.click();
  await page.getByRole("link", { name: "四象限" }).click();
  await expectSent(`${generation} habits click`, `${generation} todos view`);

  await backend.call(account, "/usage/events", undefined, "DELETE");
  const read = settingsRead();
  await page.evaluate(() => window.dispatchEvent(new Event("usage-settings-changed")));
  // Until the client has read the settings again it cannot know the new generation.
  await read;
  // Empties the array in place, because the request listener keeps adding to this same one.
  sent.length = 0;
  await page.getByRole("link", { name: "纪念日" }).click();
  await expectSent(`${generation + 1} anniversaries view`);
  // The blank after the number keeps generation 1 from matching 10.
  expect(sent.filter((entry) => !entry.startsWith(`${generation + 1} `))).toEqual([]);
});
