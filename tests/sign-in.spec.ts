/*
 * Follows a session from registration or sign-in to its end, whether the user signs out, the
 * browser closes or the server ends it. The tests start signed out, except for the last group,
 * which turns the session on again. To end one behind the client's back, a test logs the account
 * out through the API; the browser keeps its token and learns of it from a later refusal. The last
 * tests of that group check the dark theme, with scripts held back or with a clock that the test
 * moves.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./support/test";

// The account still exists and can be asked for by a test; it is the browser that starts without
// its session.
test.use({ signedIn: false });

async function signIn(page: Page, { username, password }: { username: string; password: string }) {
  await page.getByLabel("用户名").fill(username);
  await page.getByLabel("密码").fill(password);
  await page.getByRole("button", { name: "登录" }).click();
}

test("a new user registers, stays signed in over a reload and signs out", async ({ page, backend }) => {
  await page.goto("/");
  await page.getByRole("link", { name: "立即注册" }).click();
  await expect(page.getByRole("heading", { name: "创建账户" })).toBeVisible();
  // This name is surely taken. The first attempt stops at the two unlike passwords, and the second
  // gets as far as the name.
  await page.getByLabel("用户名").fill(backend.administrator.user.username);
  // The label matches in part, so it finds the confirmation field as well; the first match is the
  // password itself.
  await page.getByLabel("密码").first().fill("long enough");
  await page.getByLabel("确认密码").fill("long enougj");
  await page.getByRole("button", { name: "注册账户" }).click();
  await expect(page.getByRole("alert")).toHaveText("两次输入的密码不一致");
  await page.getByLabel("确认密码").fill("long enough");
  await page.getByRole("button", { name: "注册账户" }).click();
  await expect(page.getByRole("alert")).toHaveText("用户名已被使用，请换一个");

  // The time in base 36 keeps the name from clashing with that of an earlier run. The spaces
  // around it must not keep the user from registering.
  await page.getByLabel("用户名").fill(` mei_${Date.now().toString(36)} `);
  await page.getByRole("button", { name: "注册账户" }).click();
  await expect(page).toHaveURL(/#\/agent$/);
  await page.reload();
  const profile = page.getByRole("button", { name: /mei_/ });
  await expect(profile).toBeVisible();

  // Kept from before the sign-out, to show that the server has ended the session and the browser
  // has not merely forgotten it. The call just below throws on a refusal, so it is a check in
  // itself.
  const token = await page.evaluate(() => localStorage.getItem("token") ?? "");
  await backend.call({ token }, "/auth/me");
  await profile.click();
  // Must be in place before the click: Playwright dismisses a dialog that nobody listens for, and
  // the sign-out would be called off.
  page.once("dialog", (dialog) => dialog.accept());
  await page.getByRole("button", { name: "退出登录" }).click();
  await expect(page.getByRole("heading", { name: "欢迎回来" })).toBeVisible();
  await expect(page).toHaveURL(/#\/login$/);
  await expect(backend.call({ token }, "/auth/me")).rejects.toThrow("401");
});

test("a sign-in that is not remembered ends with the browser; either returns to the page asked for", async ({
  page,
  context,
  browser,
  backend,
  account,
}) => {
  const credentials = { username: account.user.username, password: account.password };
  await page.goto("/#/todos?view=week");
  await page.getByLabel("记住账号").uncheck();
  await expect(page.getByLabel("密码")).toHaveAttribute("autocomplete", "current-password");
  // A failed attempt comes first, so the address asked for has to outlive it, along with its
  // query.
  await signIn(page, { ...credentials, password: "not this one" });
  await expect(page.getByRole("alert")).toHaveText("用户名或密码错误");
  await signIn(page, credentials);
  await expect(page).toHaveURL(/#\/todos\?view=week$/);

  // The saved state carries cookies and local storage but no session storage, so a context made
  // from it resembles a browser that was closed and started again.
  const nextStart = async () => {
    const next = await browser.newContext({
      baseURL: backend.origin,
      storageState: await context.storageState(),
    });
    const nextPage = await next.newPage();
    // The encoded slash has to come back as %2F after the sign-in and not as a plain slash.
    await nextPage.goto("/#/notes?tag=a%2Fb");
    return nextPage;
  };
  const afterwards = await nextStart();
  await expect(afterwards.getByLabel("用户名")).toHaveValue("");
  await signIn(afterwards, credentials);
  await expect(afterwards).toHaveURL(/#\/notes\?tag=a%2Fb$/);
  await afterwards.reload();
  await expect(afterwards.getByRole("button", { name: account.user.username })).toBeVisible();
  await afterwards.context().close();
});

test("a backend that is away is told of, and the same form goes through once it is back", async ({
  page,
  backend,
  account,
}) => {
  await page.goto("/");
  await expect(page.getByLabel("用户名")).toBeVisible();
  // The form is already loaded, so its own request is what meets the missing server. The restart
  // stands in a finally block, so that the backend runs again even if the expectation fails.
  await backend.stop("SIGKILL");
  try {
    await signIn(page, { username: account.user.username, password: account.password });
    await expect(page.getByRole("alert")).toHaveText("网络连接失败，请检查网络设置");
  } finally {
    await backend.start();
  }
  // Nothing is filled in again, so the form must have kept both fields. The backend returns on the
  // same port with the same data, which keeps the page's address and the account valid.
  await page.getByRole("button", { name: "登录" }).click();
  await expect(page.getByRole("button", { name: account.user.username })).toBeVisible();
});

test("the administration host lets only administrators in", async ({ page, backend, account }) => {
  await page.goto("/?admin-preview");
  const signInAsAdministrator = async (username: string, password: string) => {
    await page.getByLabel("管理员用户名").fill(username);
    await page.getByLabel("密码").fill(password);
    await page.getByRole("button", { name: "登录管理后台" }).click();
  };
  // The password is right, so the refusal is about the missing rights and not the credentials.
  await signInAsAdministrator(account.user.username, account.password);
  await expect(page.getByRole("alert")).toHaveText("该账号没有管理权限");
  await signInAsAdministrator(backend.administrator.user.username, backend.administrator.password);
  await expect(page).toHaveURL(/#\/admin\/dashboard$/);
});

test.describe("with a session", () => {
  test.use({ signedIn: true });

  test("a session that the server has ended leads to the sign-in page and back", async ({
    page,
    backend,
    account,
  }) => {
    // The empty object matters: a call with a body is sent as POST, one without as GET.
    await backend.call(account, "/auth/logout", {});
    await page.goto("/#/todos?view=week");
    await signIn(page, { username: account.user.username, password: account.password });
    await expect(page).toHaveURL(/#\/todos\?view=week$/);
  });

  test("unsaved text outlives the end of its session, until its user gives it up", async ({
    page,
    context,
    backend,
    account,
  }) => {
    const question = page.getByRole("textbox", { name: "发送消息" });
    const again = page.getByRole("dialog", { name: "登录已失效" });
    // PUT has to be named, since a body alone would make this a POST. The dark theme is set so
    // that the test can see it last beyond the end of the session.
    await backend.call(account, "/settings", { themeMode: "dark" }, "PUT");
    await page.goto("/#/agent");
    await expect(page.locator("html")).toContainClass("dark");
    await question.fill("今天有什么安排");
    await backend.call(account, "/auth/logout", {});
    await question.press("Enter");
    await expect(again.getByLabel(/密码/)).toBeFocused();
    await expect(page.locator("html")).toContainClass("dark");
    await page.keyboard.insertText(account.password);
    // Escape must neither close the dialog nor clear the password, because the Enter after it
    // signs in with what was typed.
    await page.keyboard.press("Escape");
    await page.keyboard.press("Enter");
    await expect(again).toBeHidden();
    await expect(question).toHaveValue("今天有什么安排");
    // Sent a second time by hand. The completed round shows that the page works with the new
    // session.
    await question.press("Enter");
    await expect(page.getByLabel("第 1 轮对话")).toHaveAttribute("data-status", "completed");

    await page.getByRole("textbox", { name: "继续对话" }).fill("还有");
    // A page of the same context shares its storage, so signing out here also concerns the first
    // page, which still holds unsent text.
    const other = await context.newPage();
    await other.goto("/#/habits");
    await other.getByRole("button", { name: account.user.username }).click();
    const asked = other.waitForEvent("dialog");
    // Not awaited yet: the click does not finish while the browser's dialog is open, so waiting
    // for it before accepting would hang.
    const signsOut = other.getByRole("button", { name: "退出登录" }).click();
    const dialog = await asked;
    expect(dialog.message()).toContain("退出后将会丢失");
    await dialog.accept();
    await signsOut;
    // The sign-out elsewhere has not thrown the text away. The first page goes to the sign-in form
    // once this button gives the text up.
    await again.getByRole("button", { name: "放弃未保存的内容并退出" }).click();
    await expect(page).toHaveURL(/#\/login$/);
  });

  test("the question for the password waits until a sentence is typed", async ({
    page,
    backend,
    account,
  }) => {
    // Installed before the page loads, so that the timers of the client run on the clock that the
    // test controls.
    await page.clock.install();
    await page.goto("/#/habits");
    await page.getByRole("button", { name: "新建习惯" }).click();
    await page.keyboard.insertText("睡前");
    // The code of what comes later is there by then.
    await page.clock.runFor(2000);
    await page.waitForLoadState("networkidle");
    // From here on only this test lets time pass: the keys come before the pause that the question waits for.
    await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 60_000);
    // Also by one that was on its way when time leapt.
    const refused = page.waitForResponse((response) => response.status() === 401);
    await backend.call(account, "/auth/logout", {});
    await page.evaluate(() => {
      // Turning to the window makes the client ask the server, which now answers 401.
      dispatchEvent(new Event("focus"));
    });
    await (await refused).finished();
    // One more round trip from within the page gives the client time to deal with the refusal
    // before the typing starts.
    await page.evaluate(() => fetch("/api/version").then((response) => response.text()));
    await page.keyboard.type("读十页");
    // The whole text is in the habit's field. Had the dialog opened earlier, it would have taken
    // the focus and some of the keys.
    await expect(page.getByLabel("习惯名称")).toHaveValue("睡前读十页");
    // The typing has stopped, and one second on the test's clock is enough for the question to
    // appear.
    await page.clock.runFor(1000);
    await expect(page.getByRole("dialog", { name: "登录已失效" }).getByLabel(/密码/)).toBeFocused();
  });

  test("a dark client is dark before its scripts and its settings arrive", async ({
    page,
    backend,
    account,
  }) => {
    await backend.call(account, "/settings", { themeMode: "dark" }, "PUT");
    await page.goto("/");
    const body = page.locator("body");
    await expect(body).toHaveCSS("background-color", "rgb(23, 24, 29)");

    // A placeholder that is replaced at once, since the function given to a promise runs while the
    // promise is created.
    let releaseScripts = () => {};
    const scripts = new Promise<void>((resolve) => {
      releaseScripts = resolve;
    });
    await page.route("**/assets/*.js", async (route) => {
      await scripts;
      await route.continue();
    });
    // Leaves the request without an answer, so the dark background cannot come from the server's
    // settings.
    await page.route("**/api/settings", () => {});
    // Waiting for the usual load event would hang, because the scripts are held until later. The
    // empty root below confirms that the client has drawn nothing yet, although the background is
    // already dark.
    await page.reload({ waitUntil: "commit" });
    await expect(body).toHaveCSS("background-color", "rgb(23, 24, 29)");
    await expect(page.locator("#root")).toBeEmpty();
    releaseScripts();
    await expect(page.getByRole("button", { name: account.user.username })).toBeVisible();
    await expect(body).toHaveCSS("background-color", "rgb(23, 24, 29)");
  });

  test("a daily dark period over midnight begins and ends by itself", async ({ page, backend, account }) => {
    await backend.call(account, "/settings", { themeMode: "auto", themeDarkStart: "21:00" }, "PUT");
    // From 20:58:30, three minutes lead to 21:01:30, just past the start. Six hours more make it
    // 03:01:30, still dark beyond midnight, and another four 07:01:30, when it is light again. The
    // end is not set here, so its default must lie between the last two.
    await page.clock.install({ time: new Date("2026-05-04T20:58:30+08:00") });
    await page.goto("/");
    await expect(page.getByRole("button", { name: account.user.username })).toBeVisible();
    const root = page.locator("html");
    await expect(root).not.toHaveClass(/dark/);
    await page.clock.fastForward("03:00");
    await expect(root).toHaveClass(/dark/);
    await page.clock.fastForward("06:00:00");
    await expect(root).toHaveClass(/dark/);
    await page.clock.fastForward("04:00:00");
    await expect(root).not.toHaveClass(/dark/);
  });
});
