/*
 * Drives the notes page end to end against a running backend. Tests usually seed notes through the
 * API before opening the page, act through the interface, and then check what the page shows, what
 * another tab or device sees, or what the server holds. Where timing or failure matters, they
 * intercept a request or tell the backend to delay or refuse it, and lift that again before steps
 * that need normal answers. The phone tests replace the native speech plugin with a queue kept in
 * the test.
 */
import { readFile } from "node:fs/promises";
import { pathToFileURL } from "node:url";
import type { Page } from "@playwright/test";
import type { QuickNote, QuickNoteConnections } from "common/notes";
import { compose } from "./support/compose";
import { RELEASE_TAB } from "./support/keys";
import { addPlugin, SHELL_ORIGIN, serveFrom } from "./support/mobile-shell";
import { card, composer, contents, edit, exportAs, pasteImage, write } from "./support/notes";
import { expect, signedInState, test } from "./support/test";

/**
 * Clicking a card opens this dialog; editing the note itself happens in the other one.
 */
const followUps = (page: Page) => page.getByRole("dialog", { name: "延伸记录" });
const detail = (page: Page) => page.getByRole("dialog", { name: "编辑原记录" });

test.describe("follow-ups", () => {
  test("a thought survives leaving, belongs to its note and is saved once", async ({
    page,
    context,
    backend,
    account,
  }) => {
    const origin = await write(backend, account, "原文 #读书");
    await write(backend, account, "别的");
    await page.goto("/#/notes");
    await card(page, "原文").click();
    const thought = page.getByLabel("延伸记录内容");
    await thought.fill("补充 #复盘");
    // Nothing was saved yet, so only a draft kept in the browser can bring the text back. The
    // other note's empty field then shows that the draft is tied to its note.
    await page.reload();
    await card(page, "别的").click();
    await expect(thought).toHaveValue("");
    await page.keyboard.press("Escape");
    await card(page, "原文").click();
    await expect(thought).toHaveValue("补充 #复盘");

    // The server stores it, only its answer gets lost.
    await page.route("**/follow-ups", async (route) => {
      // Performs the real request and then drops the answer, so the note exists on the server
      // while the page reports a network failure.
      await route.fetch();
      await route.abort();
    });
    await expect(page.getByRole("button", { name: "保存新记录" })).toBeEnabled();
    await thought.press("Control+Enter");
    await expect(page.getByRole("alert")).toHaveText(/网络连接失败/);
    // Without this the second save would lose its answer too.
    await page.unrouteAll();
    await page.reload();
    // A tab of the same context shares the browser storage, so it must see the same draft.
    const other = await context.newPage();
    await other.goto("/#/notes");
    for (const tab of [page, other]) {
      await card(tab, "原文").click();
      await expect(tab.getByLabel("延伸记录内容")).toHaveValue("补充 #复盘");
    }
    // The text is changed before saving again, although the server already holds the first
    // version. The result has to be one note with the new text, not a second note beside the old
    // one.
    await thought.fill("补充一点 #复盘");
    await thought.press("Control+Enter");
    // The other tab drops its copy of the draft without a reload; otherwise it could save the same
    // thought again.
    await expect(other.getByLabel("延伸记录内容")).toHaveValue("");
    const written = page.getByRole("region", { name: "已有延伸记录" });
    await expect(written.getByRole("button")).toHaveText(/补充一点 #复盘/);
    await expect(thought).toHaveValue("");
    await expect(thought).toBeFocused();
    await page.keyboard.press("Escape");
    await expect(card(page, "补充")).toHaveCount(1);

    const { follow_ups } = await backend.call<QuickNoteConnections>(
      account,
      `/notes/${origin.id}/connections`,
    );
    // Matching against an array also checks its length, so a duplicate follow-up fails here.
    expect(follow_ups).toMatchObject([{ content: "补充一点 #复盘", tags: ["复盘"] }]);
    await card(page, "补充").click();
    await page.getByRole("region", { name: "来源记录" }).getByRole("button").click();
    await expect(written).toContainText("延伸记录 · 1");
  });

  test("only notes that are not connected can be linked, and nothing closes meanwhile", async ({
    page,
    backend,
    account,
  }) => {
    // The first and last notes share a tag, which makes the first one a suggestion; the second has
    // no tag and must be looked up. The forty extra lines make the dialog long, so that the
    // viewport check below means something.
    for (const text of ["提议的 #家", "找到的", `原文${"\n一行".repeat(40)} #家`])
      await write(backend, account, text);
    await page.goto("/#/notes");
    await card(page, "原文").click();
    await page.getByText("可能有关的记录 · 1").click();
    await page.getByRole("button", { name: "关联 提议的 #家" }).click();
    const related = page.getByRole("region", { name: "关联记录" });
    await expect(related).toContainText("关联记录 · 1");

    await page.getByRole("button", { name: "添加关联" }).click();
    await expect(page.getByLabel("搜索要关联的记录")).toBeFocused();
    const found = related.getByRole("button", { name: "找到的" });
    await expect(found).toBeInViewport();
    // The open note must not be offered as a link to itself.
    await expect(related.getByRole("button", { name: "原文" })).toHaveCount(0);
    // Holds the answer for 600 ms so that Escape arrives while the link is still being saved. The
    // dialog must stay open until then and close on the next Escape.
    await backend.lever("answers", [{ path: "/api/notes/*/connections", method: "POST", delay: 600 }]);
    await found.click();
    await page.keyboard.press("Escape");
    await expect(followUps(page)).toBeVisible();
    await expect(related.getByRole("listitem")).toHaveText([/提议的/, /找到的/]);
    await page.keyboard.press("Escape");
    await expect(followUps(page)).toHaveCount(0);
    await backend.lever("answers", []);
  });
});

test.describe("detail panel", () => {
  test("undoing goes back to the text that the server had, not to the one that the page still knew", async ({
    page,
    backend,
    account,
  }) => {
    const { id } = await write(backend, account, "旧的");
    await page.goto("/#/notes");
    await expect(card(page, "旧的")).toBeVisible();
    // Changes the note behind the page's back, after the old text was shown and before the editor
    // opens.
    await backend.call(account, `/notes/${id}`, { content: "手机上写的" }, "PUT");
    await page.getByRole("article").hover();
    await page.getByRole("button", { name: "随手记更多操作" }).click();
    await page.getByRole("menuitem", { name: "编辑原记录" }).click();
    const editor = detail(page).getByRole("textbox", { name: "编辑随手记" });
    await expect(editor).toHaveText("手机上写的");
    await editor.press("ControlOrMeta+End");
    await page.keyboard.type("，接着写");
    // Undoes more often than there were edits, to show that the history ends at the text loaded
    // from the server and never reaches the old one.
    for (let step = 0; step < 3; step++) await page.keyboard.press("ControlOrMeta+z");
    await expect(editor).toHaveText("手机上写的");
  });

  test("a copied link, pasted into another note, shows on both", async ({
    page,
    context,
    backend,
    account,
  }) => {
    await context.grantPermissions(["clipboard-read", "clipboard-write"]);
    // Brackets and bars delimit the link syntax, so the copied title has to lose them. The closing
    // bracket and the bar each become a space, which together with the spaces around them gives
    // the runs of three in the expected link.
    const target = await write(backend, account, "- [ ] 买书 | 二手");
    await write(backend, account, "引用它的");
    await page.goto("/#/notes");
    await edit(page, "- [ ] 买书");
    await page.getByRole("button", { name: "复制链接" }).click();
    await expect(page.getByText("已复制笔记链接")).toBeVisible();
    const link = `[[note:${target.id}|- [   买书   二手]]`;
    expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(link);
    await page.keyboard.press("Escape");

    await edit(page, "引用它的");
    // The paste goes to whatever has focus, so the editor must be ready first.
    await expect(detail(page).getByRole("textbox", { name: "编辑随手记" })).toBeFocused();
    await page.keyboard.press("ControlOrMeta+v");
    await expect(page.getByRole("region", { name: "本文链接到" }).getByRole("button")).toHaveText(/买书/);
    await page.getByRole("button", { name: "预览" }).click();
    // The link has to be saved before it is followed, because the target can list this note only
    // once the server knows about it.
    await expect(page.getByText("已自动保存")).toBeVisible();
    await detail(page).getByRole("button", { name: "- [ 买书 二手" }).click();
    await page.getByRole("button", { name: "编辑原记录" }).click();
    await expect(page.getByRole("region", { name: "链接到本文" }).getByRole("button")).toHaveText(/引用它的/);
  });

  test("Escape loses neither an image on its way nor a new time", async ({ page, backend, account }) => {
    const { id } = await write(backend, account, "原文");
    await page.goto("/#/notes");
    await edit(page, "原文");
    // After this key, Tab leaves the editor and moves on to the date button instead of being used
    // for the text.
    await page.keyboard.press(RELEASE_TAB);
    await page.keyboard.press("Tab");
    await expect(detail(page).getByRole("button", { name: "日期" })).toBeFocused();
    let answer = () => {};
    // Serves as a gate for the upload. The executor runs at once, so `answer` is already the real
    // resolver when it is called below.
    const asked = new Promise<void>((resolve) => {
      answer = resolve;
    });
    await page.route("**/notes/upload", async (route) => {
      await asked;
      await route.fulfill({ json: { url: "/uploads/a.png" } });
    });
    await detail(page)
      .locator("input[type=file]")
      .setInputFiles({ name: "a.png", mimeType: "image/png", buffer: Buffer.from("png") });
    await page.getByRole("button", { name: "预览" }).click();
    // The upload is still unanswered here. Closing now would lose the image, so the dialog must
    // remain.
    await page.keyboard.press("Escape");
    await expect(detail(page)).toBeVisible();
    answer();
    await expect(detail(page).getByRole("status", { name: "" }).first()).toHaveText("已自动保存");

    await page.getByLabel("笔记记录时间").fill("2020-02-03T04:05");
    // Pressed right after the time was changed: the first Escape leaves the dialog open while the
    // change is saved, and the second one closes it.
    await page.keyboard.press("Escape");
    await expect(detail(page).getByText("已自动保存")).toBeVisible();
    await page.keyboard.press("Escape");
    await expect(detail(page)).toHaveCount(0);
    await expect(card(page, "原文")).toBeFocused();
    const note = await backend.call<QuickNote>(account, `/notes/${id}`);
    // The image stands on its own line after the text, and the time is compared to the minute,
    // since the slice cuts off what follows.
    expect([note.content, note.created_at.slice(0, 16)]).toEqual([
      "原文\n![](/uploads/a.png)\n",
      "2020-02-03 04:05",
    ]);
  });
});

test("the review brings other notes at every press and starts over when its filter changes", async ({
  page,
  backend,
  account,
}) => {
  await backend.lever("notes", { user: account.user.id, notes: 60 });
  // The Swedish locale writes dates as year-month-day, so dropping five characters leaves month
  // and day: 2024-05-17 becomes 05-17. The time zone is fixed so that the day does not depend on
  // the machine.
  const today = new Date().toLocaleDateString("sv", { timeZone: "Asia/Shanghai" }).slice(5);
  // All four are leap years, so the test also works on 29 February.
  for (const year of [2020, 2016, 2012, 2008]) {
    const { id, revision } = await write(backend, account, `写于 ${year}`);
    // The revision returned by the write is sent along, so the change refers to that very state of
    // the note.
    const change = { created_at: `${year}-${today} 08:00`, expected_revision: revision };
    await backend.call(account, `/notes/${id}`, change, "PUT");
  }
  await page.goto("/#/notes");
  await page.getByRole("button", { name: "每日回顾" }).click();
  const queue = page.getByRole("region", { name: "回顾队列" });
  await expect(queue).toContainText("1/8");
  await expect(queue.getByRole("button", { name: "上一条" })).toBeDisabled();

  const memory = page.getByRole("region", { name: "随机回忆" });
  const before = await memory.getByRole("time").textContent();
  await memory.getByRole("button", { name: "换一条" }).click();
  // The text before the click is the reference, so the test does not need to know which note came
  // up.
  await expect(memory.getByRole("time")).not.toHaveText(before ?? "");

  await queue.getByRole("button", { name: "下一条" }).click();
  await expect(queue).toContainText("2/8");
  await page.getByLabel("回顾条数").selectOption("4");
  // The queue had reached 2/8; another length must begin again at the first note and not keep the
  // position.
  await expect(queue).toContainText("1/4");

  const onThisDay = page.getByRole("region", { name: /^往年今日 · 4 条$/ });
  // The title counts four notes but only the three latest years are listed, so 2008 is missing
  // here.
  await expect(onThisDay.getByRole("button")).toHaveText([/写于 2020/, /写于 2016/, /写于 2012/]);
  await onThisDay.getByRole("button").first().click();
  await expect(followUps(page)).toContainText("写于 2020");
});

test("the statistics count a note for the day on the user's clock", async ({ page, backend, account }) => {
  const day = new Date().toLocaleDateString("sv", { timeZone: "Asia/Shanghai" });
  // In Shanghai, eight hours ahead of UTC, 00:10 and 00:20 still fall on the previous UTC day,
  // while 23:50 is 15:50 on the same one. Counting by UTC would split the notes two and one
  // instead of giving three.
  for (const time of ["00:10", "00:20", "23:50"]) {
    const { id, revision } = await write(backend, account, "夜里写的 #夜");
    const change = { created_at: `${day} ${time}`, expected_revision: revision };
    await backend.call(account, `/notes/${id}`, change, "PUT");
  }
  await page.goto("/#/notes");
  await page.getByRole("button", { name: "记录统计" }).click();
  await expect(page.getByTitle(`${day} · 3 条`)).toBeVisible();
  // With the one day that has notes, this makes 112 days on display.
  await expect(page.getByTitle(/ · 0 条$/)).toHaveCount(111);
  await page.getByRole("region", { name: "常用标签" }).getByRole("button", { name: "#夜 3" }).click();
  await expect(page.getByRole("heading", { name: "#夜" })).toBeVisible();
});

test("templates are shared between devices, and none drops another's", async ({
  page,
  browser,
  backend,
  account,
}) => {
  // A page with a context of its own shares the account but no browser storage, so what it learns
  // about templates must come from the server.
  const other = await browser.newPage({ storageState: signedInState(backend, account) });
  const panel = (device: Page) => device.getByRole("region", { name: "模板" });
  const name = (device: Page) => device.getByLabel("模板名称");
  // Both panels are open before either saves, so the second device later writes from a list that
  // lacks the first one's template.
  for (const device of [page, other]) {
    await device.goto(`${backend.origin}/#/notes`);
    await composer(device).fill("开头");
    await device.getByRole("button", { name: "模板", exact: true }).click();
    await expect(name(device)).toBeVisible();
  }
  await name(page).fill("会议");
  await name(page).press("Enter");
  // The test has not created this template, so the name check must cover the ones that are there
  // from the start.
  await expect(page.getByText("已有同名模板")).toBeVisible();
  await name(page).fill("");
  const commit = await compose(page, "zhou'bao");
  // Enter during a composition belongs to the input method. It must neither save the template nor
  // clear the field.
  await page.keyboard.press("Enter");
  await commit();
  await expect(name(page)).toHaveValue("zhou'bao");
  await name(page).press("Enter");
  await expect(panel(page).getByRole("button", { name: "zhou'bao", exact: true })).toBeVisible();
  await expect(name(page)).toHaveValue("");

  await name(other).fill("日报");
  await name(other).press("Enter");
  // Two deletable templates: the one saved here and the one from the first device, which this
  // panel did not know when it opened.
  await expect(panel(other).getByRole("button", { name: /^删除模板/ })).toHaveCount(2);

  await backend.lever("answers", [{ path: "/api/settings", method: "PUT", status: 500 }]);
  // Registered before the click, because Playwright dismisses a dialog that nobody listens for,
  // and the deletion would be cancelled.
  page.once("dialog", (dialog) => dialog.accept());
  await panel(page).getByRole("button", { name: "删除模板 zhou'bao" }).click();
  await expect(page.getByText("服务暂时异常，请稍后重试")).toBeVisible();
  // The refused deletion must leave the template in the list.
  await expect(panel(page).getByRole("button", { name: "zhou'bao", exact: true })).toBeVisible();
  await backend.lever("answers", []);

  await panel(page).getByRole("button", { name: "灵感" }).click();
  await page.keyboard.type("接着写");
  // The template goes after the draft with an empty line between, and the cursor ends up below it,
  // so typing simply continues.
  await expect(composer(page).locator(".cm-line")).toHaveText(["开头", "", "💡 灵感", "", "接着写"]);
  await other.close();
});

test("exported Markdown is the notes as written; exported HTML opens from disk with its links alive", async ({
  page,
  context,
  backend,
  account,
}) => {
  // The blank lines around the text test trimming: the Markdown export is compared with trimmed
  // contents.
  const first = await write(backend, account, "\n先写的 #家\n\n");
  const outside = await write(backend, account, "不在筛选里");
  // Links to one note inside the filter and one outside, to a file, and to a note in code, which
  // has to stay plain text.
  await write(
    backend,
    account,
    `接着 [[note:${first.id}|前文]] 和 [[note:${outside.id}]] [表](/uploads/a.pdf) \`[[note:1]]\` #家`,
  );
  await page.goto("/#/notes");
  await page.getByRole("button", { name: "#家 2" }).click();
  // Waits for the filter to apply, since the exports cover just what it lets through.
  await expect(card(page, "不在筛选里")).toHaveCount(0);
  await composer(page).fill("拍的");
  await pasteImage(page);
  await expect(page.getByRole("img", { name: "随手记图片" })).toBeVisible();
  // Saved without typing the tag while the filter is on, the note must still appear in the
  // filtered list.
  await composer(page).press("Control+Enter");
  await expect(card(page, "拍的")).toBeVisible();

  const markdown = await readFile(await exportAs(page, "Markdown"), "utf8");
  const notes = (await contents(backend, account)).filter((content) => content.includes("#家"));
  // Splits at the header comment of each note, along with the rule before it. The first header has
  // no rule, so that part is optional, and the file starts with a header, so the first piece is
  // empty. The group must stay non-capturing, or the separators would appear among the pieces.
  expect(markdown.split(/(?:\n\n---\n\n)?<!-- note:\d+ created:.+ updated:.+ -->\n\n/)).toEqual([
    "",
    ...notes.map((content) => content.trim()),
  ]);

  const file = await context.newPage();
  // Opened from disk, the page has no server behind relative addresses, so the links to files must
  // be absolute.
  await file.goto(pathToFileURL(await exportAs(page, "HTML")).href);
  await expect(file.getByRole("article")).toHaveText([/拍的/, /接着/, /先写的/]);
  await expect(file.getByRole("link", { name: "表" })).toHaveAttribute(
    "href",
    `${backend.origin}/api/notes/images/a.pdf`,
  );
  await file.getByRole("link", { name: "前文" }).click();
  // A note that is in the export is reached by a jump within the file.
  await expect(file.locator("article:target")).toContainText("先写的");
  // Waiting starts before the click so that the response cannot be missed. The navigation filter
  // excludes images that are merely loaded by a page.
  const picture = context.waitForEvent("response", (response) => response.request().isNavigationRequest());
  await file.getByRole("link", { name: "图片" }).click();
  expect((await picture).headers()["content-type"]).toBe("image/png");
  const opened = file.waitForEvent("popup", (popup) => popup.url().includes("#/notes"));
  // This note is not in the export, so its link opens the app instead. Without a title of its own,
  // the link shows the note's number.
  await file.getByRole("link", { name: `笔记 #${outside.id}` }).click();
  await expect(followUps(await opened)).toContainText("不在筛选里");
});

test.describe("phone shell", () => {
  test.use({
    baseURL: SHELL_ORIGIN,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    // Stored state belongs to an origin, so the sign-in has to be prepared for the shell's
    // address. It is a function because it needs the backend and account of the running test.
    storageState: async ({ backend, account }, use) => use(signedInState(backend, account, SHELL_ORIGIN)),
  });

  test("speech gets into the draft once, however it arrives", async ({ page, backend, account }) => {
    const ownerId = account.user.id;
    const speech = (recognitionId: string, text: string, owner = ownerId) => ({
      ownerId: owner,
      recognitionId,
      text,
    });
    // Plays the native queue. The foreign entry belongs to another user and must be neither
    // inserted nor acknowledged; the spaces around the first sentence must not reach the draft.
    let waiting = [speech("foreign", "别人的", ownerId + 1), speech("r1", " 第一句 ")];
    let isConnected = false;
    const plugin = await addPlugin(page, "QuickNoteCapture", {
      getPendingCapture: () => ({}),
      getPendingTranscripts: () => ({ transcripts: waiting }),
      acknowledgeCapture: () => ({}),
      acknowledgeTranscript: (options) => {
        // While this throws, the transcript stays queued and is delivered again, so the page has
        // to recognise it by its id.
        if (!isConnected) throw new Error("lost");
        const { recognitionId } = options as { recognitionId: string };
        waiting = waiting.filter((transcript) => transcript.recognitionId !== recognitionId);
      },
      recognize: (options) => {
        const { recognitionId } = options as { recognitionId: string };
        // The same text arrives twice, from the queue and as the result of the call, yet it may
        // enter the draft once.
        waiting.push(speech(recognitionId, "说出来的"));
        return { cancelled: false, text: "说出来的" };
      },
    });
    await serveFrom(page, SHELL_ORIGIN, backend);
    await page.goto("/#/notes");
    await expect(composer(page)).toHaveText("第一句");

    // Not acknowledged, it comes again: after a reload, and while the user is composing.
    await page.reload();
    await expect(composer(page)).toHaveText("第一句");
    isConnected = true;
    await composer(page).press("End");
    const commit = await compose(page, "ni'hao");
    waiting.push(speech("r2", "第二句"));
    await plugin.emit("transcriptReady");
    // The second sentence is acknowledged while the composition is still open, and the other
    // user's entry is left alone.
    await expect.poll(() => waiting.map(({ recognitionId }) => recognitionId)).toEqual(["foreign"]);
    await commit();
    // The composed text stays whole, and the sentence that came in meanwhile gets its own line.
    await expect(page.locator(".cm-line")).toHaveText(["第一句ni'hao", "第二句"]);

    await page.goto("/#/notes?capture=voice&captureId=c7");
    await expect(page.locator(".cm-line")).toHaveText(["第一句ni'hao", "第二句", "说出来的"]);
    await expect(page).toHaveURL(/#\/notes$/);
    // Opening the same capture again must add nothing. The reload then shows that the stored draft
    // has three lines as well.
    await page.goto("/#/notes?capture=voice&captureId=c7");
    await expect(page).toHaveURL(/#\/notes$/);
    await page.reload();
    await page.getByRole("button", { name: "继续编辑草稿…" }).click();
    await expect(page.locator(".cm-line")).toHaveText(["第一句ni'hao", "第二句", "说出来的"]);
  });
});

test("a voice capture in a browser leads to the input method's microphone, every time", async ({ page }) => {
  await page.goto("/#/notes");
  // The second round opens the same address again, which must work although it was handled before.
  for (const round of [1, 2]) {
    await page.goto("/#/notes?capture=voice");
    await expect(page.getByText("请使用输入法麦克风"), `round ${round}`).toBeVisible();
    await expect(composer(page)).toBeFocused();
    await expect(page).toHaveURL(/#\/notes$/);
    // Closes the notice so that the next round cannot pass on the one left over from this round.
    await page.getByRole("status").getByRole("button", { name: "关闭" }).click();
  }
});
