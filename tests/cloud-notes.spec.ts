/*
 * Types into cloud notes in a real browser and compares what the page shows with what the backend
 * holds, often under trouble: cut or slow requests, a second device, a passing midnight, an ended
 * session, a phone's narrow screen. The `note` fixture makes one note and `stored` reads it back
 * past the page. Trouble comes from routes on the page, from the context's offline switch and from
 * `backend.lever`. The editor saves by itself after typing, so tests wait for its message or poll
 * the backend before they compare.
 */
import type { Locator, Page, Route } from "@playwright/test";
import type { CloudNote, CloudNoteListResponse } from "common/cloud-notes";
import { handsOfRunner } from "./engines/hands";
import { slip } from "./engines/test";
import { LINE_END } from "./support/keys";
import { edit, write } from "./support/notes";
import { test as base, expect } from "./support/test";
import { tryAgain } from "./support/tryAgain";

/**
 * Playwright builds a fixture only for a test that asks for it, so tests that need an empty list
 * simply leave `note` out. `stored` depends on `note`, and asking for it alone makes the note as
 * well.
 */
const test = base.extend<{ note: CloudNote; stored(): Promise<CloudNote> }>({
  note: async ({ backend, account }, use) =>
    use(
      await backend.call<CloudNote>(account, "/cloud-notes", {
        title: "第一章",
        content: "清晨",
        notebook: "小说",
      }),
    ),
  stored: async ({ backend, account, note }, use) =>
    use(() => backend.call<CloudNote>(account, `/cloud-notes/${note.id}`)),
});

// Runs after failed tests too. Two tests below move the backend's clock, and a moved time should
// not reach the next one.
test.afterEach(({ backend }) => backend.lever("clock"));

const body = (page: Page) => page.locator("#cloud-note-rich-editor");
/**
 * Exact, because 小说 would otherwise also match 管理笔记本小说, and 标记 would match 取消标记.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const saved = (page: Page) => page.getByText("已保存", { exact: true });

/**
 * Puts the focus and the caret at the end of the note, then inserts the text in one piece without
 * single key presses. It does not wait for a save; callers do that where it matters.
 */
async function append(page: Page, text: string) {
  await body(page).press("ControlOrMeta+End");
  await page.keyboard.insertText(text);
}

test("a new note written without a network is whole after a reload", async ({ page, backend, account }) => {
  await page.goto("/#/cloud-notes");
  await button(page, "创建第一篇").click();
  await expect(page.getByLabel("笔记名称")).toBeFocused();
  // Only PUT fails. The note itself can still be made, since that request goes to the bare
  // address, which this pattern does not match.
  await page.route("**/api/cloud-notes/*", (route) =>
    route.request().method() === "PUT" ? route.abort() : route.continue(),
  );
  await page.keyboard.insertText("河对岸");
  await expect(body(page)).toBeVisible();
  await page.keyboard.press("Enter");
  await page.keyboard.insertText("雾还没有散");
  // Waiting for this message makes sure that a save has been tried and has failed before the page
  // is reloaded.
  await expect(page.getByText("自动保存失败，草稿仍在本地")).toBeVisible();
  page.on("dialog", (dialog) => dialog.accept());
  await page.reload();
  await page.unrouteAll();
  // Nobody has to open it.
  await expect
    .poll(() => backend.call(account, "/cloud-notes"))
    .toMatchObject({ notes: [{ title: "河对岸", content: "雾还没有散" }] });
  await page.locator("li[data-note-id]").click();
  await expect(body(page)).toHaveText("雾还没有散");
  await expect(saved(page)).toBeVisible();
});

test("a new note written without a network outlasts its tab", async ({ page, context, backend, account }) => {
  await page.goto("/#/cloud-notes");
  // The page has to be loaded before the network goes, as nothing could be fetched afterwards.
  // Unlike in the test above, making the note fails here too.
  await expect(button(page, "创建第一篇")).toBeVisible();
  await context.setOffline(true);
  await button(page, "创建第一篇").click();
  await page.keyboard.insertText("河对岸");
  // Only the hash changes, so this works offline, and it takes the user out of the editor before
  // the tab closes.
  await page.goto("/#/habits");
  await page.close();
  await context.setOffline(false);
  // A new page in the same context shares its storage with the closed one, and that is the only
  // place the note can come from.
  const later = await context.newPage();
  await later.goto("/#/cloud-notes");
  await expect(later.locator("li[data-note-id]")).toContainText("河对岸");
  await expect
    .poll(() => backend.call(account, "/cloud-notes"))
    .toMatchObject({ notes: [{ title: "河对岸" }] });
});

test("today's note that cannot be had leaves no other one to type into, and opens at the next try", async ({
  page,
  context,
  note,
  stored,
}) => {
  await page.goto(`/#/cloud-notes?note=${note.id}`);
  await expect(body(page)).toHaveText("清晨");
  await context.setOffline(true);
  await button(page, "今日笔记").click();
  await expect(page.getByRole("alert").getByText("笔记没有打开")).toBeVisible();
  // If the earlier note stayed open, words meant for today would land in it.
  await expect(body(page)).toBeHidden();
  await context.setOffline(false);
  await button(page, "重试").click();
  await append(page, "开会");
  await expect(saved(page)).toBeVisible();
  // The revision is compared as well as the text, so even a save that changed nothing in 第一章 would
  // be noticed.
  expect(await stored()).toMatchObject({ content: "清晨", revision: note.revision });
});

test("today's note takes the keys as soon as it is open", async ({ page, backend, account }) => {
  // Today's note exists before the page opens it, so the button has to find a note and not make a
  // new one.
  await backend.call(account, "/cloud-notes/today", {});
  await page.goto("/#/cloud-notes");
  await button(page, "今日笔记").click();
  await expect(body(page)).toBeFocused();
  await page.keyboard.insertText("开会");
  await expect(saved(page)).toBeVisible();
  // The call that made the note returns it when asked again on the same day, so it serves for
  // reading too.
  await expect.poll(() => backend.call(account, "/cloud-notes/today", {})).toMatchObject({ content: "开会" });
});

test("today's note that stayed open overnight makes room for the new day's, but not under writing hands", async ({
  page,
  backend,
  account,
}) => {
  const title = page.getByLabel("笔记名称");
  // Moves the backend and the page together, since the two must agree on which day it is.
  // `setFixedTime` leaves timers running, so saves still happen, and the focus event stands in for
  // a user coming back to the window.
  async function passTo(now: string) {
    await backend.lever("clock", { now });
    await page.clock.setFixedTime(now);
    await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  }
  // In the past, so that the sign-in has not run out.
  await page.goto("/#/cloud-notes");
  await passTo("2026-05-10T23:58:00+08:00");
  await button(page, "今日笔记").click();
  await expect(title).toHaveValue("2026-05-10");
  await append(page, "睡前写的");
  await expect(saved(page)).toBeVisible();
  await passTo("2026-05-11T00:02:00+08:00");
  // Two minutes past midnight the writer is still at it, four minutes after the last words, so the
  // sentence must go into the note of May 10. At eight in the morning, with nothing typed for
  // hours, the note of May 11 takes its place.
  await append(page, "，还有一句");
  await expect(saved(page)).toBeVisible();
  await expect(title).toHaveValue("2026-05-10");
  await passTo("2026-05-11T08:00:00+08:00");
  await expect(title).toHaveValue("2026-05-11");
  // Asks for the earlier day by its date, as a plain call would now return the note of May 11.
  const yesterdays = await backend.call(account, "/cloud-notes/today", { date: "2026-05-10" });
  expect(yesterdays).toMatchObject({ content: "睡前写的，还有一句" });
});

test("a day on which nobody comes gets no note, and on a phone a list stays a list", async ({
  page,
  backend,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  // Collects the requests that ask for a day's note. Their number shows whether the page asked for
  // one while nobody was there.
  const made: string[] = [];
  page.on("request", (request) => request.url().endsWith("/cloud-notes/today") && made.push(request.url()));
  const entry = (day: string) => page.getByRole("button", { name: new RegExp(`^${day}`) });
  await backend.lever("clock", { now: "2026-05-08T18:00:00+08:00" });
  // Installed before the page loads, so that its timers obey this clock and `fastForward` can set
  // them off.
  await page.clock.install({ time: "2026-05-08T18:00:00+08:00" });
  await page.goto("/#/cloud-notes");
  await button(page, "打开笔记本").click();
  await button(page, "今日笔记").click();
  await expect(page.getByLabel("笔记名称")).toHaveValue("2026-05-08");
  await page.goBack();
  await expect(entry("2026-05-08")).toBeVisible();
  // From 18:00 on May 8, steps of 24, 24 and 15 hours make 63 and lead to 09:00 on May 11, the
  // time given to the backend. The page's timers get their chance on each day passed, and still
  // the count must stay at 1.
  await page.clock.fastForward("24:00:00");
  await page.clock.fastForward("24:00:00");
  await backend.lever("clock", { now: "2026-05-11T09:00:00+08:00" });
  await page.clock.fastForward("15:00:00");
  expect(made).toHaveLength(1);
  // A moving pointer is the first sign of a person. Only now may the second request go out, and
  // the new note appears as an entry while the list stays in view.
  await page.mouse.move(100, 700);
  await expect(entry("2026-05-11")).toBeVisible();
  await expect(page.getByLabel("笔记名称")).toBeHidden();
  expect(made).toHaveLength(2);
});

test("the name of a notebook stays in its field until it is stored, and may be corrected", async ({
  page,
  backend,
  account,
}) => {
  await page.goto("/#/cloud-notes");
  const field = page.getByPlaceholder("笔记本名称");
  const calls = "**/api/cloud-notes/notebooks**";
  // The first round makes a notebook and the second renames it; `old` decides which. Both enter 长篇
  // first, lose the answer, and then correct the name in the same field.
  for (const [old, name] of [
    ["", "长篇小说"],
    ["长篇小说", "短篇小说"],
  ] as const) {
    if (old) {
      await button(page, `管理笔记本${old}`).click();
      await page.getByRole("menuitem", { name: "编辑名称" }).click();
    } else await button(page, "新建笔记本").click();
    // The server makes the notebook, only its answer gets lost.
    await page.route(calls, async (route) => {
      // When making, the request does reach the server and 长篇 exists there, though the page is
      // told of a failure. When renaming, it is cut off before it arrives.
      if (!old) await route.fetch();
      await route.abort();
    });
    await field.fill("长篇");
    const failure = page.waitForEvent("requestfailed");
    await field.press("Enter");
    await failure;
    await expect(field).toBeEditable();
    await expect(field).toHaveValue("长篇");
    await page.unroute(calls);
    await field.fill(name);
    await field.press("Enter");
    await expect(field).toBeHidden();
    await expect(button(page, `管理笔记本${name}`)).toBeAttached();
  }
  const { notebooks } = await backend.call<CloudNoteListResponse>(account, "/cloud-notes");
  // A corrected name must rename the notebook whose answer was lost. A second one made in its
  // place would leave 长篇 in this list. Both sides are sorted because the order does not matter
  // here, and the other two notebooks are there without the test's doing.
  expect(notebooks.map(({ name }) => name).sort()).toEqual(["每日笔记", "我的笔记", "短篇小说"].sort());
});

test("the list names a note whose unsent text met a newer one", async ({ page, backend, account, note }) => {
  const address = `**/api/cloud-notes/${note.id}`;
  await page.goto(`/#/cloud-notes?note=${note.id}`);
  await page.route(address, (route) =>
    route.request().method() === "PUT" ? route.abort() : route.continue(),
  );
  await append(page, "有雾");
  await expect(page.getByText("自动保存失败，草稿仍在本地")).toBeVisible();
  // The other device writes with the current revision and is accepted. The page's own text still
  // builds on the earlier one, so the two collide as soon as it can be sent.
  const change = { content: "别处写的", expected_revision: note.revision };
  await backend.call(account, `/cloud-notes/${note.id}`, change, "PUT");
  page.on("dialog", (dialog) => dialog.accept());
  await page.goto("/#/cloud-notes");
  await page.reload();
  // Saves are let through only after the reload, so the text that now meets the newer one comes
  // from the draft kept in the browser. The row must name the conflict before the note is opened.
  await page.unrouteAll();
  const row = page.locator("li[data-note-id]");
  await expect(row).toContainText("版本冲突");
  await row.click();
  await expect(button(page, "合并两端内容")).toBeVisible();
});

/** Goes there and presses, whatever the pointer meets on its way. */
async function pressAt(page: Page, place: Locator) {
  // A click by coordinates skips the checks of `locator.click`, which waits until the element is
  // steady and nothing covers it. If the place has no box, the click goes to the corner of the
  // page and the next expectation fails.
  const { x, y, width, height } = (await place.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  await page.mouse.click(x + width / 2, y + height / 2);
}

test("a click means what was seen there: the star of a note, and the button below a message", async ({
  page,
  note,
  stored,
}) => {
  await page.goto("/#/cloud-notes");
  const row = page.locator(`[data-note-id="${note.id}"]`);
  await row.hover();
  await row.getByRole("button", { name: "标记", exact: true }).click();
  await expect.poll(async () => (await stored()).marked).toBe(true);
  // With the pointer in the corner and the focus gone, neither helps the row to show its star. The
  // next press has to work on arrival, with no hover beforehand.
  await page.mouse.move(0, 0);
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await pressAt(page, row.getByRole("button", { name: "取消标记" }));
  await expect.poll(async () => (await stored()).marked).toBe(false);

  await button(page, "新建笔记本").click();
  await page.getByPlaceholder("笔记本名称").fill("散文");
  await page.keyboard.press("Enter");
  await expect(page.getByText("笔记本已创建")).toBeVisible();
  // Pressed as soon as the message has come up, so a message that lies over the button and catches
  // clicks would make this fail.
  await pressAt(page, button(page, "新建云笔记").first());
  await page.keyboard.type("river");
  await expect(page.locator("li[data-note-id]")).toContainText("river");
});

test("a new note takes the keys from the click on", async ({ page, backend, account }) => {
  await page.goto("/#/cloud-notes");
  await expect(button(page, "创建第一篇")).toBeVisible();
  // The server takes a second and a half to answer, so the title is typed while the note has no id
  // from it yet.
  await backend.lever("answers", [{ path: "/api/cloud-notes", method: "POST", delay: 1500 }]);
  await button(page, "新建云笔记").first().click();
  await page.keyboard.type("river");
  await expect(body(page)).toBeVisible();
  await page.keyboard.press("Enter");
  // The answer comes in the middle of the sentence.
  await page.keyboard.type("the fog has not lifted yet", { delay: 80 });
  await expect(saved(page)).toBeVisible();
  await expect(body(page)).toBeFocused();
  expect(await backend.call(account, "/cloud-notes")).toMatchObject({
    notes: [{ title: "river", content: "the fog has not lifted yet" }],
  });
});

test("on a slow line the text behind a new note's title waits for the editor, which cuts no word short", async ({
  page,
  backend,
  account,
}) => {
  // Holds back the editor's code until `continue` is called below. The pattern takes a built .js
  // file as well as a .tsx module served from source.
  const code = new Promise<Route>((resolve) => page.route(/CloudNoteEditor[^/]*\.(?:js|tsx)$/, resolve));
  const input = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    input.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  await page.goto("/#/cloud-notes");
  await button(page, "创建第一篇").click();
  // Each line break is typed as Enter. The first one leaves the title; all that follows is typed
  // before the editor is there to take it.
  await page.keyboard.type("河对岸\n清晨\n有");
  await compose("wu");
  const arrived = page.waitForResponse(/CloudNoteEditor/);
  await (await code).continue();
  await arrived;
  const stored = () => backend.call(account, "/cloud-notes");
  // The open composition is not text yet: what is stored ends at 有, without the letters `wu`.
  await expect.poll(stored).toMatchObject({ notes: [{ title: "河对岸", content: "清晨\n有" }] });
  // The same composition goes on after the editor has arrived and is then committed as 雾很. Had the
  // editor taken the focus in between, the word would have been broken off or doubled.
  await compose("wuhen");
  await input.send("Input.insertText", { text: "雾很" });
  await expect(body(page)).toBeFocused();
  await page.keyboard.type("浓");
  await expect.poll(stored).toMatchObject({ notes: [{ title: "河对岸", content: "清晨\n有雾很浓" }] });
});

test.describe("text that met the end of its session is stored once its user is back", () => {
  // Both tests below run once for each entry. `address` serves as the page's hash and as the path
  // in the API, so a new entry needs the same word in both.
  const ROOMS = {
    "a cloud note": { address: "cloud-notes", open: (page: Page) => page.getByText("第一章").click(), body },
    "a quick note": {
      address: "notes",
      open: (page: Page) => edit(page, "清晨"),
      body: (page: Page) => page.getByRole("textbox", { name: "编辑随手记" }),
    },
  };
  for (const [name, room] of Object.entries(ROOMS)) {
    test(name, async ({ page, backend, account, note }) => {
      const quick = await write(backend, account, "清晨");
      await page.goto(`/#/${room.address}`);
      await room.open(page);
      await expect(room.body(page)).toHaveText("清晨");
      // Nothing but the save tells the page: where nothing is typed yet, it would go to the sign-in page.
      const others = (route: Route) =>
        route.request().method() === "PUT" ? route.continue() : route.abort();
      await page.route("**/api/**", others);
      // Ends the session behind the page's back. It finds out only when the save of 有雾 is refused.
      await backend.call(account, "/auth/logout", {});
      await room.body(page).press("ControlOrMeta+End");
      await page.keyboard.insertText("有雾");
      const again = page.getByRole("dialog", { name: "登录已失效" });
      await expect(again).toBeVisible();
      // The route has to go before the password is sent, since it lets nothing but PUT through.
      await page.unroute("**/api/**", others);
      await again.getByLabel(/密码/).fill(account.password);
      await page.keyboard.press("Enter");
      await expect(again).toBeHidden();
      await expect(page.getByText(/^已(自动)?保存$/)).toBeVisible();
      // The token in `account` ended with the logout, so the check reads with the one the page
      // stored at the new sign-in.
      const token = await page.evaluate(() => localStorage.getItem("token") ?? "");
      const id = room.address === "notes" ? quick.id : note.id;
      expect(await backend.call({ ...account, token }, `/${room.address}/${id}`)).toMatchObject({
        content: "清晨有雾",
      });
    });

    test(`${name} that is left and opened again during slow saves meets no conflict with itself`, async ({
      page,
      backend,
      account,
      note,
    }) => {
      const quick = await write(backend, account, "清晨");
      const address = `/${room.address}/${room.address === "notes" ? quick.id : note.id}`;
      await page.route(`**/api${address}`, async (route) => {
        // Each save is held for a second, long enough to type on, leave the note and open it again
        // while it is under way.
        if (route.request().method() === "PUT") await new Promise((resolve) => setTimeout(resolve, 1000));
        // The page may have dropped the request during that second. `continue` then rejects, and
        // without the catch this would fail the test for no reason of its own.
        await route.continue().catch(() => {});
      });
      await page.goto(`/#/${room.address}`);
      await room.open(page);
      const type = async (text: string) => {
        await room.body(page).press("ControlOrMeta+End");
        await page.keyboard.insertText(text);
      };
      const saving = page.waitForRequest(
        (request) => request.method() === "PUT" && request.url().endsWith(address),
      );
      await type("有");
      await saving;
      // Typed while the first save is still out, so on leaving there is one unanswered save and
      // some text that no save has carried yet.
      await type("雾，");
      // Changing the hash keeps the page and its scripts alive, so the held save can still come
      // back after the note has been left. A reload would test something else.
      await page.evaluate("location.hash = '/habits'");
      await expect(room.body(page)).toBeHidden();
      await page.evaluate(`location.hash = "/${room.address}"`);
      // A quick note with unsent text opens by itself.
      if (room.address === "cloud-notes") await room.open(page);
      await expect(room.body(page)).toHaveText("清晨有雾，");
      await type("还有霜");
      const stored = async () => (await backend.call<{ content: string }>(account, address)).content;
      // All three pieces have to end up in one text. A note opened again on the state before its
      // own save would take that save for a foreign change.
      await expect.poll(stored).toBe("清晨有雾，还有霜");
      await expect(page.getByText(/^已(自动)?保存$/)).toBeVisible();
    });
  }
});

test("a click below the text writes at its end, and behind a table in a new line", async ({
  page,
  backend,
  account,
}) => {
  const table = "| 甲 | 乙 |\n| --- | --- |\n| 1 | 2 |";
  // Sixty paragraphs make the note taller than the window, so its end must be scrolled to before
  // there is room to click below it.
  const lines = Array.from({ length: 60 }, (_, index) => `第 ${index + 1} 行`).join("\n\n");
  for (const end of ["最后", table]) {
    const content = `${lines}\n\n${end}`;
    const { id } = await backend.call<CloudNote>(account, "/cloud-notes", { content });
    const text = async () => (await backend.call<CloudNote>(account, `/cloud-notes/${id}`)).content;
    await page.goto(`/#/cloud-notes?note=${id}`);
    // The note before it has neither word.
    await expect(body(page)).toContainText(end === table ? "甲" : end);
    await body(page).press("ControlOrMeta+End");
    await page.mouse.move(900, 500);
    await page.mouse.wheel(0, 100_000);
    const last = body(page).locator("> :last-child");
    // Scrolling takes a moment. The box is measured only once the last block has come up into the
    // window, otherwise the click would aim at an outdated place.
    await expect.poll(async () => (await last.boundingBox())?.y).toBeLessThan(700);
    const box = await last.boundingBox();
    // Aims 4 pixels in from the left edge of the last block and 80 below its bottom, where there
    // is no text.
    await page.mouse.click((box?.x ?? 0) + 4, (box?.y ?? 0) + (box?.height ?? 0) + 80);
    await expect(body(page)).toBeFocused();
    // Clicking and pressing a key that writes nothing must leave the stored text as it is; in
    // particular, no empty line may be added behind the table yet.
    await page.keyboard.press("Shift");
    expect(await text()).toBe(content);
    await page.keyboard.insertText("完");
    // After a paragraph the word joins it, giving 最后完. After a table it needs a paragraph of its
    // own, so a blank line comes before it.
    await expect.poll(text).toBe(end === table ? `${content}\n\n完` : `${content}完`);
  }
});

test("the three choices of a conflict do what they say", async ({ page, backend, account, note, stored }) => {
  await page.route("**/api/cloud-notes/state", (route) => route.abort());
  await page.goto(`/#/cloud-notes?note=${note.id}`);
  await expect(body(page)).toHaveText("清晨");
  // Stores `theirs` at the current revision, then types `mine` onto what the page still shows, so
  // that its save meets a newer note. The page must not have taken up `theirs` by then, or there
  // is nothing to choose.
  async function conflict(theirs: string, mine: string, choice: string) {
    const change = { content: theirs, content_html: "", expected_revision: (await stored()).revision };
    await backend.call(account, `/cloud-notes/${note.id}`, change, "PUT");
    await append(page, mine);
    await button(page, choice).click();
  }

  await conflict("正午", "有雾", "保留本地并保存");
  await expect(saved(page)).toBeVisible();
  // The page's 清晨有雾 wins over 正午 as a whole; nothing is mixed.
  expect((await stored()).content).toBe("清晨有雾");
  await conflict("傍晚", "很浓", "使用云端版本");
  // The words 很浓 are given up with this choice, and the editor shows only what the server has.
  await expect(body(page)).toHaveText("傍晚");
  await conflict("深夜", "有雨", "合并两端内容");
  await expect(body(page)).toContainText("深夜");
  await page.getByLabel("笔记名称").press("Enter");
  await expect(saved(page)).toBeVisible();
  // Merging keeps both texts between markers, the local one first. It reads 傍晚有雨 because the
  // previous round left the page at 傍晚.
  expect((await stored()).content).toBe("<<<<<<< 本地草稿\n傍晚有雨\n=======\n深夜\n>>>>>>> 云端版本");
});

for (const mode of ["富文本", "源码"]) {
  test(`what another device adds leaves the caret in its sentence, ${mode}`, async ({
    page,
    backend,
    account,
    note,
    stored,
  }) => {
    // Reads the revision anew before each write, so the server accepts it as a change made on top
    // of the latest text.
    const change = async (content: string) => {
      const { revision } = await stored();
      const body = { content, content_html: "", expected_revision: revision };
      await backend.call(account, `/cloud-notes/${note.id}`, body, "PUT");
    };
    // The line ends are CRLF, and the last check expects each of them back, so neither the editor
    // nor the merge may turn them into plain line feeds.
    await change("清晨\r\n\r\n傍晚\r\n\r\n夜里");
    await page.goto(`/#/cloud-notes?note=${note.id}`);
    await body(page).getByText("傍晚").click();
    await page.keyboard.press(LINE_END);
    const source = page.getByLabel("Markdown 源码");
    if (mode === "源码") {
      await button(page, "更多笔记操作").click();
      await page.getByRole("menuitem", { name: /源码/ }).click();
      await source.press("ControlOrMeta+Home");
      // Two steps down from the first line pass the blank one and reach 傍晚; the third key goes to
      // its end.
      for (const key of ["ArrowDown", "ArrowDown", LINE_END]) await page.keyboard.press(key);
    }
    // In the source the caret stands at 6, after two characters, two line breaks and two
    // characters. The new paragraph puts 5 in front, so it has to move to 11; left at 6 it would
    // split 清晨. The addition behind it must not move it.
    await change("前一天\r\n\r\n清晨\r\n\r\n傍晚\r\n\r\n夜里很静");
    if (mode === "源码") await expect(source).toHaveValue(/前一天/);
    else await expect(body(page)).toContainText("前一天");
    // Typed only after the other device's text is on the page, so the letters show where the caret
    // was put.
    await page.keyboard.type("下雨");
    await expect
      .poll(async () => (await stored()).content)
      .toBe("前一天\r\n\r\n清晨\r\n\r\n傍晚下雨\r\n\r\n夜里很静");
  });
}

test("a notebook is renamed, grouped and deleted under the open note", async ({ page, note, stored }) => {
  page.on("dialog", (dialog) => dialog.accept());
  await page.goto(`/#/cloud-notes?note=${note.id}`);
  const row = page.locator("li[data-note-id]");
  await append(page, "有雾");
  await button(page, "管理笔记本小说").click();
  await page.getByRole("menuitem", { name: "编辑名称" }).click();
  await page.getByPlaceholder("笔记本名称").fill("长篇");
  await page.keyboard.press("Enter");
  await button(page, "新建笔记本分组").click();
  await page.getByPlaceholder("分组名称").fill("写作");
  await page.keyboard.press("Enter");
  await tryAgain(async (patience) => {
    // The drag and its check stand together in the retry, so a drop that did not take is made
    // again and not merely waited for.
    await button(page, "长篇").dragTo(button(page, "展开分组写作"));
    await expect(row).toContainText("写作 / 长篇", patience);
  });
  await button(page, "新建笔记本分组").click();
  await page.getByPlaceholder("分组名称").fill("资料");
  await page.keyboard.press("Enter");
  const groups = page.getByRole("button", { name: /^(展开|收起)分组/ });
  await tryAgain(async (patience) => {
    // Drops the second group close to the upper edge of the first, which puts it in front: 写作, 资料
    // becomes 资料, 写作.
    await groups.nth(1).dragTo(groups.first(), { targetPosition: { x: 30, y: 3 } });
    await expect(groups).toContainText(["资料", "写作"], patience);
  });
  await append(page, "，");
  await button(page, "展开分组写作").click();
  await button(page, "管理笔记本长篇").click();
  await page.getByRole("menuitem", { name: "删除笔记本" }).click();
  // Deleting a notebook does not delete its notes: the open one falls back to 我的笔记 and can still
  // be written in.
  await expect(row).toContainText("我的笔记");
  await append(page, "很浓");
  // A note is moved only once its text is stored, which on a busy machine may take a second try.
  await tryAgain(async (patience) => {
    await row.dragTo(button(page, "每日笔记"));
    await expect.poll(stored, patience).toMatchObject({ notebook: "每日笔记" });
  });
  // The three pieces were typed between renaming, moving and deleting. Each of those steps changes
  // where the note belongs, and none may write back an older text.
  expect(await stored()).toMatchObject({ content: "清晨有雾，很浓" });
});

test("the agent's link to a notebook shows just its notes", async ({ page, backend, account, note }) => {
  // The space and the & in the name have to survive being put into a link. Left unescaped, the &
  // could end the parameter and the filter would look for 研发 alone.
  await backend.call(account, "/cloud-notes", { title: "周会", notebook: "研发 & 设计" });
  const { items } = await backend.call<{ items: { url: string }[] }>(
    account,
    `/agent-workspace/project-resources?type=cloud_notebook&q=${encodeURIComponent("研发")}`,
  );
  await page.goto(`/#${items[0]?.url}`);
  const rows = page.locator("li[data-note-id]");
  await expect(rows).toHaveText([/周会/]);
  await button(page, note.notebook).click();
  await expect(rows).toHaveText([/第一章/]);
});

test("a link to another note works a second time", async ({ page, backend, account, note }) => {
  await backend.call(account, "/cloud-notes", { title: "目录", content: `[[note:${note.id}|第一章]]` });
  await page.goto("/#/cloud-notes");
  // The second round presses the same link again after its target has already been open, so a page
  // that ignores an address it has seen before would stay on 目录.
  for (let visit = 0; visit < 2; visit++) {
    await page.locator("li[data-note-id]", { hasText: "目录" }).click();
    await body(page).getByText("@第一章").click();
    await expect(body(page)).toHaveText("清晨");
  }
  await page.goBack();
  await expect(body(page)).toHaveText("@第一章");
});

test("a long list is scrolled to its end", async ({ page, backend, account }) => {
  await backend.lever("cloud-notes", { user: account.user.id, notes: 400 });
  await page.goto("/#/cloud-notes");
  await page.locator("li[data-note-id]").first().hover();
  // The wheel turns whatever lies under the pointer, hence the hover on a row first. One long turn
  // has to reach the last of the 400 notes.
  await page.mouse.wheel(0, 100_000);
  await expect(page.getByText("第 1 章 读书")).toBeInViewport();
});

test("a phone leaves the editor only with its text saved", async ({ page, stored }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto("/#/cloud-notes");
  await button(page, "打开笔记本").click();
  await button(page, "小说").click();
  await page.getByText("第一章").click();
  // Cuts every request to a single note, not just the saves, so leaving the editor cannot succeed
  // yet.
  await page.route("**/api/cloud-notes/*", (route) => route.abort());
  await append(page, "有雾");
  await button(page, "返回笔记列表").click();
  await expect(page.getByText("内容尚未保存，草稿已保留，请重试后返回")).toBeVisible();
  await page.unrouteAll();
  await button(page, "更多笔记操作").click();
  // Escape closes the open menu and nothing more; it must not also leave the note.
  await page.keyboard.press("Escape");
  await expect(body(page)).toBeVisible();
  await body(page).press("ControlOrMeta+End");
  await page.keyboard.press("Enter");
  await button(page, "空行插入内容").click();
  // The first Escape closes the insert menu, the second leaves the editor, this time with the
  // network back.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await expect(button(page, "打开笔记本")).toBeVisible();
  // Read once, without polling: by the time the list shows, the text must be stored. The empty
  // line made by Enter leaves no trace in it.
  expect((await stored()).content).toBe("清晨有雾");
});

test.describe("half-typed names", () => {
  test("a phone's back gesture keeps them", async ({ page, stored }) => {
    await page.setViewportSize({ width: 390, height: 844 });
    await page.goto("/#/cloud-notes");
    // Neither field gets an Enter. Going back has to store the tag and the notebook just as they
    // stand.
    for (const [field, text] of [
      ["添加标签", "雾"],
      ["所在笔记本", "长篇"],
    ] as const) {
      await page.getByText("第一章").click();
      await page.getByLabel(field).fill(text);
      await page.goBack();
      await expect(button(page, "打开笔记本")).toBeVisible();
    }
    expect(await stored()).toMatchObject({ tags: ["雾"], notebook: "长篇" });

    await button(page, "打开笔记本").click();
    await button(page, "新建笔记本").click();
    await page.getByLabel("笔记本名称").fill("随");
    await page.goBack();
    await expect(page.getByLabel("笔记本名称")).toBeHidden();
    await button(page, "新建笔记本").click();
    // A notebook's name is treated differently from the two fields above: going back makes no
    // notebook, but the field remembers the word for the next time.
    await expect(page.getByLabel("笔记本名称")).toHaveValue("随");
  });

  test("a press that leaves a tag for the text writes where it was aimed", async ({
    page,
    backend,
    account,
  }) => {
    const content = "前\n\n| 甲 | 乙 |\n| --- | --- |\n| 丙 | 丁 |";
    const tags = ["工作", "生活计划"];
    const { id } = await backend.call<CloudNote>(account, "/cloud-notes", { title: "表", content, tags });
    await page.setViewportSize({ width: 390, height: 844 });
    await page.goto(`/#/cloud-notes?note=${id}`);
    const cell = "#cloud-note-rich-editor tr:last-child td:last-child";
    await expect(page.locator(cell)).toBeVisible();
    await page.getByLabel("添加标签").fill("读书笔记");
    await expect(page.getByRole("menu", { name: "标签建议" })).toBeVisible();
    // One press has to do two things: finish the tag, which is still only typed, and set the caret
    // in the last cell, even if the tag row or its suggestions change the layout meanwhile.
    await slip(handsOfRunner(page), cell);
    await page.keyboard.type("x");
    const stored = () => backend.call<CloudNote>(account, `/cloud-notes/${id}`);
    await expect.poll(async () => (await stored()).tags).toEqual([...tags, "读书笔记"]);
    // 丁 occurs once in the table, so the expected last row is `| 丙 | 丁x |`. An x anywhere else
    // means that the press landed beside its aim.
    await expect.poll(async () => (await stored()).content).toBe(content.replace("丁", "丁x"));
  });

  test("the menu of a row takes a tag however it closes", async ({ page, note, stored }) => {
    await page.goto("/#/cloud-notes");
    const tags = ["雾", "河"];
    for (const [index, tag] of tags.entries()) {
      await page.getByText(note.title).click({ button: "right" });
      await page.getByLabel("添加标签").fill(tag);
      if (index === 0) await page.keyboard.press("Escape");
      else await page.mouse.click(900, 600);
      // The first round closes the menu with Escape and expects 雾; the second clicks outside and
      // expects 雾 and 河, so the later tag must not replace the earlier one.
      await expect.poll(async () => (await stored()).tags).toEqual(tags.slice(0, index + 1));
    }
  });
});
