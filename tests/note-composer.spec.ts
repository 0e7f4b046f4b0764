/*
 * Tests the note editor by typing, pasting, dropping and composing in it as a user would. Two
 * things are compared: the draft in the browser's local storage, which is the plain text a reload
 * would restore, and the notes that reached the backend. The draft can lag behind the keys, so it
 * is often polled. Failing or slow requests are made with routes set before the note is recorded
 * or the image added. Several tests type one more character at the end to show where the cursor
 * was left.
 */
import type { Locator, Page, Route } from "@playwright/test";
import { compose } from "./support/compose";
import { card, contents, composer as editor, write } from "./support/notes";
import { expect, test } from "./support/test";

/** What a reload would find. */
const draft = (page: Page) =>
  page.evaluate((): string => {
    // The name goes on after the prefix, so the entry is searched for instead of read directly.
    // Without a draft the result is the empty string, which lets a poll go on.
    const key = Object.keys(localStorage).find((name) => name.startsWith("brenlow.notes.draft:"));
    return key ? JSON.parse(localStorage[key]).text : "";
  });
const TAGGED = "#读书 #读书/小说 #工作 #工作/读书会 #灵感";
const options = (page: Page) => page.locator(".cm-tooltip-autocomplete li");

/** The list of tags follows the typing a moment later, and takes keys only when it has stood for a moment. */
const listSettles = (page: Page) => page.waitForTimeout(300);

/**
 * `insertText` puts the text in at once without key presses, so the starting text does not set off
 * what keys such as Enter would do. The cursor ends up behind it.
 */
async function open(page: Page, text = "") {
  await page.goto("/#/notes");
  await editor(page).focus();
  if (text) await page.keyboard.insertText(text);
}

async function pressAll(page: Page, keys: string[]) {
  for (const key of keys) {
    // A string longer than one character that begins with a capital Latin letter is pressed as a
    // key, such as "Enter" or "Shift+Tab"; anything else, such as "还书" or "x", is typed. A text
    // like "Abc" can therefore not be typed this way.
    if (key.length > 1 && /^[A-Z]/.test(key)) await page.keyboard.press(key);
    else await page.keyboard.type(key);
  }
}

/**
 * One line of each kind that has its own start, a block of code, and two lines whose asterisks are
 * part of the text. Turning everything bold and back must return exactly this.
 */
const LINES = "- 买书\n1. 还书\n> 引，\n## 题\n- [ ] 做\n\n```\n码\n```\n138****1234\n2**3";

test("keys continue lists, indent and format", async ({ page }) => {
  // The cursor stands at the end of the starting text when the keys begin. In "a _b_" one
  // ArrowLeft thus puts it before the closing mark, inside the italic word.
  const cases: [what: string, text: string, keys: string[], expected: string][] = [
    [
      "a list goes on and ends with an empty item",
      "- 买书",
      ["Enter", "还书", "Enter", "Enter", "完"],
      "- 买书\n- 还书\n完",
    ],
    ["an ordered list counts on", "1. 一", ["Enter", "二"], "1. 一\n2. 二"],
    ["Tab puts an item below the one above", "1. 一\n2. 二", ["Tab"], "1. 一\n   1. 二"],
    ["Shift-Tab brings it back", "1. 一\n   1. 二", ["Shift+Tab"], "1. 一\n2. 二"],
    ["Tab goes below a bullet", "- 一\n- 二", ["Tab"], "- 一\n  - 二"],
    ["Tab indents a plain line", "文字", ["Tab"], "  文字"],
    ["a mark typed twice is taken back", "", ["ControlOrMeta+b", "ControlOrMeta+b", "x"], "x"],
    ["bold inside an open mark", "", ["ControlOrMeta+b", "重点"], "**重点**"],
    [
      "a selection turns bold and back",
      "重点：后面",
      [
        "Home",
        "Shift+ArrowRight",
        "Shift+ArrowRight",
        "Shift+ArrowRight",
        "ControlOrMeta+b",
        "ControlOrMeta+b",
      ],
      "重点：后面",
    ],
    [
      "each line has marks of its own, behind what makes it an item, and signs that somebody wrote stay",
      LINES,
      ["ControlOrMeta+a", "ControlOrMeta+b"],
      "- **买书**\n1. **还书**\n> **引**，\n## **题**\n- [ ] **做**\n\n```\n码\n```\n**138****1234**\n2**3",
    ],
    ["and back", LINES, ["ControlOrMeta+a", "ControlOrMeta+b", "ControlOrMeta+b"], LINES],
    ["a whole item", "- 买书", ["ControlOrMeta+a", "ControlOrMeta+i"], "- *买书*"],
    ["the format goes off from inside", "a _b_", ["ArrowLeft", "ControlOrMeta+i"], "a b"],
    ["struck through", "a", ["ControlOrMeta+a", "ControlOrMeta+Shift+S"], "~~a~~"],
    [
      "struck through inside a sentence, where the marks alone would be text",
      "周三下午",
      ["Shift+ArrowLeft", "Shift+ArrowLeft", "ControlOrMeta+Shift+S"],
      "周三\u200a~~下午~~",
    ],
    ["and back", "周三\u200a~~下午~~", ["ArrowLeft", "ArrowLeft", "ControlOrMeta+Shift+S"], "周三下午"],
    ["code", "a", ["ControlOrMeta+a", "ControlOrMeta+e", "b"], "`b`"],
    [
      "italic leaves bold marks alone",
      "**a**",
      ["ArrowLeft", "ArrowLeft", "Shift+ArrowLeft", "ControlOrMeta+i"],
      "***a***",
    ],
  ];
  await open(page);
  for (const [what, text, keys, expected] of cases) {
    await test.step(what, async () => {
      // The cases share one page, so the text of the one before has to be removed first.
      await pressAll(page, ["ControlOrMeta+a", "Delete"]);
      if (text) await page.keyboard.insertText(text);
      await pressAll(page, keys);
      await expect.poll(() => draft(page)).toBe(expected);
    });
  }
});

test("an empty item ends a list also on a machine that is slow to read the last keys", async ({ page }) => {
  await open(page);
  // Each look at the clock finds the time for reading over.
  await page.evaluate(() => {
    // Keeps the real function, since the replacement would otherwise call itself. Each call adds
    // another 25 ms: the third finds the time 75 ms ahead, so work that is limited by a deadline
    // stops early.
    const { now } = Date;
    let passed = 0;
    Date.now = () => {
      passed += 25;
      return now() + passed;
    };
  });
  await pressAll(page, ["- 买书", "Enter", "还书", "Enter", "Enter", "完"]);
  await expect.poll(() => draft(page)).toBe("- 买书\n- 还书\n完");
});

test("what looks formatted in the composer is so on the card", async ({ page }) => {
  // The pieces that must look formatted, in order. The `*` in "*2" and "*3" and the pair around
  // "，李" form no format, so those texts are missing here.
  const words = ["鲜", "重点：", "旧", "外 ", "内", " 外"];
  await open(page, "* 牛奶*2，*鲜*奶*3\n谢谢~~明天见~~，**重点：**后 ~~旧~~\n张**，李**，*外 **内** 外*");
  // Judges by the computed style of the text, not by tags or classes, so the same function serves
  // the editor and the finished card.
  const formatted = (container: Locator) =>
    container.evaluate((root) => {
      const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
      const found: string[] = [];
      while (texts.nextNode()) {
        const { data, parentElement } = texts.currentNode as Text;
        const { fontStyle, fontWeight, textDecorationLine } = getComputedStyle(parentElement as Element);
        const isFormatted =
          fontStyle === "italic" || Number(fontWeight) >= 600 || textDecorationLine !== "none";
        // A piece made of nothing but `*` and `~` is a mark, not a word. Leaving it out lets the
        // editor, where marks are part of the text, be compared with the card.
        if (isFormatted && /[^*~]/.test(data)) found.push(data);
      }
      return found;
    });
  await expect.poll(() => formatted(editor(page))).toEqual(words);
  await page.keyboard.press("Control+Enter");
  await expect.poll(() => formatted(card(page, "牛奶"))).toEqual(words);
});

test("tags are completed from the keyboard; Escape closes their list alone", async ({
  page,
  backend,
  account,
}) => {
  await write(backend, account, TAGGED);
  await open(page);
  // Shows that the tags have been loaded. Before that an empty list after "#" would prove nothing.
  await expect(page.getByRole("button", { name: "#灵感 1" })).toBeVisible();
  await page.keyboard.type("#");
  await listSettles(page);
  await expect(options(page)).toHaveCount(0);
  await page.keyboard.type("读");
  await expect(options(page)).toHaveText(["读书", "读书/小说", "工作/读书会"]);
  await listSettles(page);
  // Nothing is selected when the list opens: the first ArrowDown takes "读书", the second "读书/小说",
  // and that is what the draft holds at the end.
  await pressAll(page, ["ArrowDown", "ArrowDown", "Enter"]);
  await expect(options(page)).toHaveCount(0);
  await page.keyboard.type(" #书会");
  await expect(options(page)).toHaveText(["工作/读书会"]);
  await page.keyboard.press("Escape");
  await expect(options(page)).toHaveCount(0);
  await expect(editor(page)).toBeFocused();
  await page.keyboard.type(" #灵");
  await expect(options(page)).toHaveText(["灵感"]);
  await options(page).click();
  expect(await draft(page)).toBe("#读书/小说 #书会 #灵感");
  // With no list open, the same key now takes the focus out of the editor. Above it closed the
  // list and left the focus alone.
  await page.keyboard.press("Escape");
  await expect(editor(page)).not.toBeFocused();
});

test("a list of tags that nobody looks at puts nothing into the text", async ({ page, backend, account }) => {
  await write(backend, account, "#读书/小说 #生活方式");
  await open(page);
  await expect(page.getByRole("button", { name: "#生活方式 1" })).toBeVisible();
  // Each line is typed until its list is open, with the number of tags it must offer. Enter
  // without an arrow key before it must start a new line and take none of them, even when the tag
  // is already complete.
  for (const [line, tags] of [
    ["快递放在3#", 2],
    ["#生活", 1],
    ["#生活方式", 1],
  ] as const) {
    await page.keyboard.type(line);
    await expect(options(page)).toHaveCount(tags);
    await listSettles(page);
    await page.keyboard.press("Enter");
    await expect(options(page)).toHaveCount(0);
  }
  expect(await draft(page)).toBe("快递放在3#\n#生活\n#生活方式\n");
});

/** Pastes text, with `html` as an office program copies it: that puts a picture of the text beside it. */
const pasteText = (page: Page, text: string, html = "") =>
  editor(page).evaluate(
    (target, { text, html }) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/plain", text);
      if (html) {
        clipboardData.setData("text/html", html);
        clipboardData.items.add(new File(["png"], "image.png", { type: "image/png" }));
      }
      const options = { bubbles: true, cancelable: true, clipboardData };
      target.dispatchEvent(new ClipboardEvent("paste", options));
    },
    { text, html },
  );

test("text copied in an office program is pasted as text", async ({ page }) => {
  await open(page);
  // The picture that comes along must not win over the text: no image may be added, and the bold
  // of the HTML leaves no marks.
  await pasteText(page, "本周要点", "<p>本周<b>要点</b></p>");
  expect(await draft(page)).toBe("本周要点");
});

test("an address pasted over a word becomes its link, and more than an address takes its place", async ({
  page,
}) => {
  const before = "见 https://a.cn，";
  await open(page);
  // The word to select, what is pasted over it, and the end of the text expected. An address alone
  // makes a link, without its line break and with its brackets kept. With further words, over
  // another address, or over code, it simply replaces the selection.
  for (const [word, pasted, expected] of [
    ["文档", "https://a.cn/北京_(区)\n", "[文档](https://a.cn/北京_(区))。"],
    ["文档", "https://a.cn/b 记得看", "https://a.cn/b 记得看。"],
    ["https://a.cn/old", "https://a.cn/new", "https://a.cn/new。"],
    ["`文档`", "https://a.cn/b", "https://a.cn/b。"],
  ] as const) {
    await page.keyboard.insertText(before + word);
    // Selects the word backwards, one key press per character: two for "文档", four with its
    // backticks.
    await pressAll(page, Array(word.length).fill("Shift+ArrowLeft"));
    await pasteText(page, pasted);
    // Typed to show that the cursor stands behind the pasted text or link, outside its brackets.
    await page.keyboard.type("。");
    expect(await draft(page)).toBe(before + expected);
    await pressAll(page, ["ControlOrMeta+a", "Delete"]);
  }
});

test("recording in the middle of a composition loses no character", async ({ page, backend, account }) => {
  await open(page);
  await page.keyboard.type("今天");
  // The composition stays open until `commit` is called. Ctrl+Enter in between must neither record
  // half a word nor lose it; the same keys work after the commit.
  const commit = await compose(page, "hen'hao");
  await page.keyboard.press("Control+Enter");
  await commit();
  await expect(editor(page)).toHaveText("今天hen'hao");
  await page.keyboard.press("Control+Enter");
  await expect.poll(() => contents(backend, account)).toEqual(["今天hen'hao"]);
  await expect(editor(page)).toHaveText(/写下一个想法/);
});

test("the last keys are recorded however fast Ctrl+Enter follows", async ({ page, backend, account }) => {
  await open(page);
  // Text and key press follow each other within one script, so the browser has no chance to report
  // the change to the editor in between. The shortcut must read the new text by itself, or the
  // note would be recorded without it.
  await page.evaluate(() => {
    const content = document.querySelector(".cm-content") as HTMLElement;
    document.execCommand("insertText", false, "一口气写完");
    content.dispatchEvent(
      new KeyboardEvent("keydown", { key: "Enter", ctrlKey: true, bubbles: true, cancelable: true }),
    );
  });
  await expect.poll(() => contents(backend, account)).toEqual(["一口气写完"]);
});

test("a press anywhere in the composer but on its tools leads to typing", async ({ page }) => {
  await page.goto("/#/notes");
  const box = page.getByRole("region", { name: "记录此刻" });
  await box.getByText("记录此刻").click();
  await page.keyboard.type("one ");
  // Presses near the corner of the box, away from the text. As "two" lands behind "one ", the
  // cursor must have kept its place.
  await box.click({ position: { x: 8, y: 4 } });
  await page.keyboard.type("two");
  await expect(editor(page)).toHaveText("one two");
  await page.getByRole("button", { name: "插入标签" }).click();
  await expect(page.getByLabel("搜索已有标签")).toBeFocused();
});

test("a note that comes back stands before the next one, also where both begin alike", async ({ page }) => {
  // The function inside the promise runs at once, so `fail` is the real one long before it is
  // called. The empty function is there for TypeScript, which cannot see that.
  let fail = () => {};
  const failure = new Promise<void>((resolve) => {
    fail = resolve;
  });
  // Holds back the recording of a note until `fail()` and then breaks it off, while reading the
  // notes goes through.
  await page.route("**/api/notes", async (route) => {
    if (route.request().method() === "POST") await failure;
    await (route.request().method() === "POST" ? route.abort() : route.continue());
  });
  await open(page, "明天买牛奶");
  await page.keyboard.press("Control+Enter");
  await expect(editor(page)).not.toContainText("牛奶");
  // The new note begins with the same characters as the one still on its way. Merging by a common
  // beginning would swallow them; both must stay, with a blank line between, and the cursor must
  // remain in the new note.
  await page.keyboard.insertText("明天");
  fail();
  await expect(editor(page)).toContainText("牛奶");
  await page.keyboard.insertText("给妈妈打电话");
  await expect.poll(() => draft(page)).toBe("明天买牛奶\n\n明天给妈妈打电话");
});

for (const { where, leave, expected } of [
  {
    where: "where the cursor waited, also behind another window, another note is begun",
    async leave(page: Page) {
      // Sets `hasFocus` on the document itself, which hides the built-in method. To the page the
      // window now seems to be in the background, although the cursor still waits in the editor.
      await page.evaluate(() => Object.assign(document, { hasFocus: () => false }));
      await page.keyboard.press("Control+Enter");
    },
    expected: "买牛奶\n\n两盒",
  },
  {
    where: "who comes back to the composer goes on with it",
    // Pressing the button takes the focus out of the editor. Who returns afterwards continues the
    // old note, so the next words follow it directly, without a blank line.
    leave: (page: Page) => page.getByRole("button", { name: "记录", exact: true }).press("Enter"),
    expected: "买牛奶两盒",
  },
])
  test(`after a note has come back: ${where}`, async ({ page }) => {
    await page.route("**/api/notes", (route) =>
      route.request().method() === "POST" ? route.abort() : route.continue(),
    );
    await open(page, "买牛奶");
    await leave(page);
    // Typing may begin once the failure has been reported, because by then the note is back in the
    // editor. Before that the words would land in an empty one.
    await expect(page.getByText(/草稿已保留$|^网络/).last()).toBeVisible();
    await editor(page).focus();
    await page.keyboard.insertText("两盒");
    await expect.poll(() => draft(page)).toBe(expected);
  });

test("notes recorded one after the other without a network stay apart, and each is recorded once", async ({
  page,
  backend,
  account,
}) => {
  await open(page);
  const record = async (text: string) => {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Control+Enter");
  };
  // Counts lines with at least one character, so the blank lines that separate returned notes do
  // not matter.
  const comeBack = (count: number) =>
    expect(page.locator(".cm-line").filter({ hasText: /./ })).toHaveCount(count);
  await page.route("**/api/notes", (route) =>
    route.request().method() === "POST" ? route.abort() : route.continue(),
  );
  await record("买牛奶");
  await comeBack(1);
  await record("给妈妈打电话");
  await comeBack(2);
  await page.reload();
  await comeBack(2);
  // After the reload the place of the cursor is not relied on; the next note has to begin behind
  // the other two.
  await editor(page).press("ControlOrMeta+End");
  await record("还书");
  await comeBack(3);
  await page.unrouteAll();
  await record("浇花");
  // Although the three failed notes were back in one editor, one more Ctrl+Enter sends four
  // separate notes, listed with the newest first. A doubled or joined note would change this list.
  await expect.poll(() => contents(backend, account)).toEqual(["浇花", "还书", "给妈妈打电话", "买牛奶"]);
  await expect(editor(page)).toHaveText(/^写下一个想法/);
});

test("what a second tab adds waits for the end of a composition, and both stay", async ({
  page,
  context,
}) => {
  const other = await context.newPage();
  await open(other);
  await open(page, "前文");
  const commit = await compose(page, "ni'hao");
  await expect(editor(other)).toHaveText("前文ni'hao");
  await pressAll(other, ["ControlOrMeta+End", "Enter", "来自别处"]);
  // The count shows that this tab has learned of the other's line: 8 characters of "前文ni'hao", a
  // line break and 4 of "来自别处" make 13. The editor itself must still show the old text, as
  // changing it now would break off the composition.
  await expect(page.getByText("草稿已保留 · 13 字")).toBeVisible();
  await expect(editor(page)).toHaveText("前文ni'hao");
  await commit();
  await expect.poll(() => draft(page)).toBe("前文ni'hao\n来自别处");
  await expect(page.locator(".cm-line")).toHaveText(["前文ni'hao", "来自别处"]);
  // The cursor must still be behind the composed word, not behind the line that came from the
  // other tab.
  await page.keyboard.type("！");
  expect(await draft(page)).toBe("前文ni'hao！\n来自别处");
});

/** Puts files into the editor as a paste or a drop would. */
const give = (page: Page, kind: "paste" | "drop", files: { name: string; type: string; size?: number }[]) =>
  editor(page).evaluate(
    (target, { kind, files }) => {
      const data = new DataTransfer();
      for (const { name, type, size = 4 } of files) {
        data.items.add(new File([new Uint8Array(size)], name, { type }));
      }
      const options = { bubbles: true, cancelable: true };
      target.dispatchEvent(
        kind === "paste"
          ? new ClipboardEvent("paste", { ...options, clipboardData: data })
          : new DragEvent("drop", { ...options, dataTransfer: data }),
      );
    },
    { kind, files },
  );

const png = (name: string) => ({ name, type: "image/png" });

test.describe("images", () => {
  // Upload requests that have arrived and wait for an answer, oldest first. It is emptied before
  // each test, so no request is carried over from the one before.
  let uploads: Route[];
  // Answers the oldest waiting upload with the address of its image. If none has arrived yet it
  // does nothing.
  const answer = async (url: string) => uploads.shift()?.fulfill({ json: { url } });
  test.beforeEach(async ({ page }) => {
    uploads = [];
    // The handler just stores the request, which keeps the upload open until the test answers it.
    // The next route gives every stored image a valid empty picture, so that it can be shown.
    await page.route("**/api/notes/upload", (route) => void uploads.push(route));
    await page.route("**/api/notes/images/*", (route) =>
      route.fulfill({ contentType: "image/svg+xml", body: '<svg xmlns="http://www.w3.org/2000/svg"/>' }),
    );
  });

  test("are pasted while typing goes on", async ({ page }) => {
    await open(page, "今天吃");
    await give(page, "paste", [png("a.png"), png("b.png")]);
    await expect(page.getByRole("button", { name: "图片上传中…" })).toBeDisabled();
    await expect(page.getByRole("button", { name: "记录", exact: true })).toBeDisabled();
    await page.keyboard.type("了火");
    // Two images were pasted, but one request is waiting: the second is sent after the first has
    // been answered.
    await expect.poll(() => uploads.length).toBe(1);
    // Not awaited on purpose, so that the answer arrives between two keys. The sentence must stay
    // whole and the cursor must not jump to the image.
    const typing = page.keyboard.type("锅，很辣", { delay: 20 });
    await answer("/uploads/a.png");
    await typing;
    await expect.poll(() => uploads.length).toBe(1);
    const commit = await compose(page, "zai'lai");
    // This answer comes in the middle of a composition. The image has to end up below the finished
    // text and after the first one.
    await answer("/uploads/b.png");
    await expect(page.getByRole("button", { name: "添加图片" })).toBeEnabled();
    await commit();
    await expect
      .poll(() => draft(page))
      .toBe("今天吃了火锅，很辣zai'lai\n![](/uploads/a.png)\n\n![](/uploads/b.png)\n");
    await expect(page.getByRole("img", { name: "随手记图片" })).toHaveCount(2);
    await expect.poll(() => editor(page).innerText()).toContain("b.png");
  });

  test("go on uploading while another view is on show, and are not left behind without a question", async ({
    page,
  }) => {
    await open(page, "看这个");
    await give(page, "paste", [png("a.png"), png("b.png")]);
    await page.getByRole("button", { name: "记录统计" }).click();
    await expect(editor(page)).toBeHidden();
    // The editor is hidden at this point, and the finished image must still get into the draft.
    await answer("/uploads/a.png");
    await expect.poll(() => draft(page)).toBe("看这个\n![](/uploads/a.png)\n");

    const questions: string[] = [];
    // `push` returns the new length, 1, so the dialog is also dismissed. Refusing keeps the page
    // and the running upload, whose image arrives at the end.
    page.once("dialog", (dialog) => questions.push(dialog.message()) && dialog.dismiss());
    await page.getByRole("link", { name: "待办清单" }).click();
    expect(questions).toEqual(["图片仍在上传，确定放弃并离开吗？"]);
    await page.getByRole("button", { name: "全部记录" }).click();
    await answer("/uploads/b.png");
    await expect(editor(page)).toContainText("b.png");
  });

  test("that cannot be taken say so; a failure ends the batch and keeps what came before", async ({
    page,
  }) => {
    await open(page);
    await give(page, "drop", [
      { name: "a.bmp", type: "image/bmp" },
      { name: "b.jpg", type: "image/jpeg", size: 12 * 2 ** 20 },
    ]);
    await expect(page.getByRole("alert")).toHaveText([
      "请选择 PNG、JPEG、GIF、WebP 或 AVIF 图片",
      "每张图片不能超过 10 MB",
    ]);
    expect(uploads).toHaveLength(0);

    await give(page, "drop", [png("1.png"), png("2.png"), png("3.png")]);
    await expect.poll(() => uploads.length).toBe(1);
    await answer("/uploads/1.png");
    await expect.poll(() => uploads.length).toBe(1);
    await uploads.shift()?.fulfill({ status: 507, json: { error: "空间已满" } });
    await expect(page.getByRole("alert").filter({ hasText: "空间已满" })).toBeVisible();
    await expect(page.getByRole("button", { name: "添加图片" })).toBeEnabled();
    // The third image was not even sent after the second had failed, and the first one remains in
    // the text.
    expect([uploads.length, await draft(page)]).toEqual([0, "![](/uploads/1.png)\n"]);
  });
});

test.describe("on a phone with its keyboard open", () => {
  // The low height leaves as little room as a phone has when its keyboard is open.
  test.use({ viewport: { width: 390, height: 480 }, hasTouch: true, isMobile: true });

  test("the tools stay in sight below a long note, and leave the focus to the editor", async ({ page }) => {
    await page.goto("/#/notes?compose=note");
    await expect(editor(page)).toBeFocused();
    await page.keyboard.insertText(Array.from({ length: 60 }, (_, line) => `第 ${line} 行`).join("\n"));
    await page.getByRole("button", { name: "随手记编辑工具" }).tap();
    const date = page.getByRole("button", { name: "日期" });
    for (const tool of [date, page.getByRole("button", { name: "记录", exact: true })]) {
      await expect(tool).toBeInViewport({ ratio: 1 });
      expect((await tool.boundingBox())?.height).toBeGreaterThanOrEqual(44);
    }
    await date.tap();
    await expect(editor(page)).toBeFocused();
    await page.keyboard.type(" 完");
    // The lines are numbered from 0, so the 60th is "第 59 行". The date stands on a line of its
    // own, and the typed word follows it, which shows that tapping the tool kept the cursor there.
    await expect.poll(() => draft(page)).toMatch(/第 59 行\n\d{4}-\d\d-\d\d 完$/);
    await expect(page.locator(".cm-line").last()).toBeInViewport();
  });
});

test("the shortcut leads to the composer, and dictation goes below what is typed meanwhile", async ({
  page,
}) => {
  // Runs before the page's own scripts, so the page finds this class when it looks for speech
  // recognition. `start` does nothing but put the object on `window`, where the test can call its
  // handlers.
  await page.addInitScript(() => {
    class SpeechRecognition {
      start() {
        Object.assign(window, { recognition: this });
      }
    }
    Object.assign(window, { SpeechRecognition });
  });
  await page.goto("/#/notes");
  await page.getByRole("button", { name: "记录统计" }).click();
  await page.keyboard.press("ControlOrMeta+Shift+N");
  await expect(editor(page)).toBeFocused();
  await page.getByRole("button", { name: "语音输入" }).click();
  await expect(page.getByRole("button", { name: "正在聆听…" })).toBeDisabled();
  await page.keyboard.type("打的字");
  await page.evaluate(() => {
    const recognition = Reflect.get(window, "recognition");
    // The two parts are joined without a gap and the blank in front is dropped, giving "说的话" on a
    // line below what was typed. `onend` is what makes the button usable again.
    recognition.onresult({ results: [[{ transcript: " 说的" }], [{ transcript: "话" }]] });
    recognition.onend();
  });
  await expect.poll(() => draft(page)).toBe("打的字\n说的话");
  await expect(page.getByRole("button", { name: "语音输入" })).toBeEnabled();
});

test("the tag picker finds tags by path and puts the chosen one at the cursor", async ({
  page,
  backend,
  account,
}) => {
  await write(backend, account, TAGGED);
  await open(page, "看完了");
  await page.getByRole("button", { name: "插入标签" }).click();
  const search = page.getByRole("combobox", { name: "搜索已有标签" });
  await expect(search).toBeFocused();
  await search.fill(" #读");
  // The blank and the "#" in the search are ignored. An option shows the last part of the tag,
  // then the path above it, then its count: "小说", "读书" and 1.
  await expect(page.getByRole("option")).toHaveText(["读书1", "小说读书1", "读书会工作1"]);
  // From the first option ArrowUp goes round to the last one.
  await search.press("ArrowUp");
  await expect(page.getByRole("option", { selected: true })).toHaveAccessibleName("#工作/读书会");
  await search.press("ArrowUp");
  const commit = await compose(page, "x");
  // This Enter belongs to the open composition and must not choose a tag, so the picker stays
  // open. The committed "x" then becomes part of the search, which matches nothing.
  await search.press("Enter");
  await expect(search).toBeVisible();
  await commit();
  await expect(page.getByText("没有匹配的标签")).toBeVisible();
  await search.fill("小说");
  await search.press("Enter");
  // Typing goes on without a click, so the focus must be back in the editor, behind the tag and
  // the blank that follows it.
  await page.keyboard.type("。");
  expect(await draft(page)).toBe("看完了 #读书/小说 。");
  await expect(search).toBeHidden();
});
