import { expect, test } from "./support/test";

test("the pages keep to their content policy, and markup that slipped in runs nothing", async ({ page }) => {
  const violations: string[] = [];
  await page.exposeFunction("noteViolation", (directive: string) => violations.push(directive));
  await page.addInitScript(() =>
    document.addEventListener("securitypolicyviolation", ({ effectiveDirective }) =>
      Reflect.get(window, "noteViolation")(effectiveDirective),
    ),
  );
  await page.goto("/#/todos");
  await page.getByRole("navigation", { name: "功能导航" }).getByRole("link", { name: "随手记" }).click();
  await expect(page.locator(".cm-content").first()).toBeVisible();

  await page.evaluate(() =>
    document.body.insertAdjacentHTML("beforeend", '<img src="data:," onerror="document.title = 1">'),
  );
  await expect.poll(() => violations).toEqual(["script-src-attr"]);
});

test("a page of another origin cannot frame the application", async ({ page, backend }) => {
  await page.goto(`${backend.origin.replace("127.0.0.1", "localhost")}/nothing`);
  const refused = page.waitForEvent("console", (message) => message.text().includes("frame-ancestors"));
  await page.setContent(`<iframe src="${backend.origin}/"></iframe>`);
  await refused;
  await expect(page.frameLocator("iframe").locator("#root")).toHaveCount(0);
});
