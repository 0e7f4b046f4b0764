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
  const settingsRead = () => page.waitForResponse((response) => response.url().endsWith("/usage/settings"));

  await page.clock.install();
  let read = settingsRead();
  await page.goto("/#/habits");
  const collapse = page.getByRole("button", { name: "收起侧边栏" });
  await expect(collapse).toBeVisible();
  await read;
  await collapse.click();
  await page.getByRole("link", { name: "四象限" }).click();
  await page.clock.fastForward(5000);
  await expect
    .poll(() => sent)
    .toEqual(expect.arrayContaining(["view", "click"].map((action) => `${generation} habits ${action}`)));
  expect(sent).toContain(`${generation} todos view`);

  await backend.call(account, "/usage/events", undefined, "DELETE");
  read = settingsRead();
  await page.evaluate(() => window.dispatchEvent(new Event("usage-settings-changed")));
  await read;
  sent.length = 0;
  await page.getByRole("link", { name: "纪念日" }).click();
  await page.clock.fastForward(5000);
  await expect.poll(() => sent).toContain(`${generation + 1} anniversaries view`);
  expect(sent.filter((entry) => !entry.startsWith(`${generation + 1} `))).toEqual([]);
});
