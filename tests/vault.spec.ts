/*
 * Checks how the client embeds a password vault, with a small local server in the vault's place.
 * The status route decides whether the vault can be opened, and the page in the frame shows the
 * last message it got. The frame is then moved to another origin, where theme messages must no
 * longer arrive.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { test as base, expect } from "./support/test";

const SHOWS_MESSAGES = `<body><script>
  onmessage = ({ data }) => { document.body.textContent = data.type + " " + data.theme }
</script>`;

const test = base.extend<{ vaultPort: number }>({
  // biome-ignore lint/correctness/noEmptyPattern: the first argument must be destructured
  vaultPort: async ({}, use) => {
    const vault = createServer((_, response) =>
      response.setHeader("Content-Type", "text/html").end(SHOWS_MESSAGES),
    );
    // Port 0 lets the system choose a free one, which is known only after "listening".
    await once(vault.listen(0, "127.0.0.1"), "listening");
    await use((vault.address() as AddressInfo).port);
    // close alone would wait for connections that the browser keeps open.
    vault.close().closeAllConnections();
  },
});

test("the vault opens when asked, and its origin alone hears of the theme", async ({
  page,
  backend,
  account,
  vaultPort,
}) => {
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const body = page.frameLocator("iframe").locator("body");
  // With this mode the emulated colour scheme decides the theme.
  await backend.call(account, "/settings", { themeMode: "system" }, "PUT");
  await page.goto("/#/passwords");
  await expect(page.getByRole("alert")).toHaveText(/还没有设置密码库/);
  await expect(button("重新连接")).toBeHidden();

  const url = `http://127.0.0.1:${vaultPort}/`;
  const status = { available: false, url, registrationMode: "direct" };
  // The object is read anew at each request, so changing available below changes the next answer.
  await page.route("**/api/passwords/status", (route) => route.fulfill({ json: status }));
  await page.reload();
  await expect(page.getByRole("alert")).toHaveText(/密码管理服务正在准备/);
  status.available = true;
  await button("重新连接").click();
  await expect(page.getByRole("link", { name: "独立窗口" })).toHaveAttribute("href", url);
  await expect(page.locator("iframe")).toHaveCount(0);
  await button("打开密码库").click();
  await expect(body).toHaveText("kelvadore:vault-theme light");
  await page.emulateMedia({ colorScheme: "dark" });
  await expect(body).toHaveText("kelvadore:vault-theme dark");

  const stranger = page.frame({ url });
  // The same server under another name is another origin. The frame object stays valid across the
  // navigation.
  await stranger?.goto(`http://localhost:${vaultPort}/`);
  await body.evaluate(() =>
    window.addEventListener("message", ({ data }) => {
      document.title += `${data.theme};`;
    }),
  );
  await page.emulateMedia({ colorScheme: "light" });
  // Waits until the client has changed its theme, so that a message to the frame would already
  // have been posted.
  await expect(page.locator("html")).not.toHaveClass(/dark/);
  // Messages keep their order: a theme sent to everybody would stand before this one.
  await page
    .locator("iframe")
    .evaluate((frame: HTMLIFrameElement) => frame.contentWindow?.postMessage({ theme: "last" }, "*"));
  // A theme that leaked would give "light;last;".
  await expect.poll(() => stranger?.title()).toBe("last;");

  await button("关闭密码库").click();
  await expect(button("打开密码库")).toBeVisible();
});
