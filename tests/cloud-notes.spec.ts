import type { Page } from "@playwright/test";
import type { CloudNote } from "common/cloud-notes";
import { LINE_END } from "./support/keys";
import { test as base, expect } from "./support/test";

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

const body = (page: Page) => page.locator("#cloud-note-rich-editor");
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const saved = (page: Page) => page.getByText("已保存", { exact: true });

async function append(page: Page, text: string) {
  await body(page).press("ControlOrMeta+End");
  await page.keyboard.insertText(text);
}

test("a new note written without a network is whole after a reload", async ({ page, backend, account }) => {
  await page.goto("/#/cloud-notes");
  await button(page, "创建第一篇").click();
  await expect(page.getByLabel("笔记名称")).toBeFocused();
  await page.route("**/api/cloud-notes/*", (route) =>
    route.request().method() === "PUT" ? route.abort() : route.continue(),
  );
  await page.keyboard.insertText("河对岸");
  await expect(body(page)).toBeVisible();
  await page.keyboard.press("Enter");
  await page.keyboard.insertText("雾还没有散");
  await expect(page.getByText("自动保存失败，草稿仍在本地")).toBeVisible();
  page.on("dialog", (dialog) => dialog.accept());
  await page.reload();
  await page.unrouteAll();
  await page.locator("li[data-note-id]").click();
  await expect(body(page)).toHaveText("雾还没有散");
  await expect(saved(page)).toBeVisible();
  expect(await backend.call(account, "/cloud-notes")).toMatchObject({
    notes: [{ title: "河对岸", content: "雾还没有散" }],
  });
});

test("the three choices of a conflict do what they say", async ({ page, backend, account, note, stored }) => {
  await page.route("**/api/cloud-notes/state", (route) => route.abort());
  await page.goto(`/#/cloud-notes?note=${note.id}`);
  await expect(body(page)).toHaveText("清晨");
  async function conflict(theirs: string, mine: string, choice: string) {
    const change = { content: theirs, content_html: "", expected_revision: (await stored()).revision };
    await backend.call(account, `/cloud-notes/${note.id}`, change, "PUT");
    await append(page, mine);
    await button(page, choice).click();
  }

  await conflict("正午", "有雾", "保留本地并保存");
  await expect(saved(page)).toBeVisible();
  expect((await stored()).content).toBe("清晨有雾");
  await conflict("傍晚", "很浓", "使用云端版本");
  await expect(body(page)).toHaveText("傍晚");
  await conflict("深夜", "有雨", "合并两端内容");
  await expect(body(page)).toContainText("深夜");
  await page.getByLabel("笔记名称").press("Enter");
  await expect(saved(page)).toBeVisible();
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
    const change = async (content: string) => {
      const { revision } = await stored();
      const body = { content, content_html: "", expected_revision: revision };
      await backend.call(account, `/cloud-notes/${note.id}`, body, "PUT");
    };
    await change("清晨\r\n\r\n傍晚\r\n\r\n夜里");
    await page.goto(`/#/cloud-notes?note=${note.id}`);
    await body(page).getByText("傍晚").click();
    await page.keyboard.press(LINE_END);
    const source = page.getByLabel("Markdown 源码");
    if (mode === "源码") {
      await button(page, "更多笔记操作").click();
      await page.getByRole("menuitem", { name: /源码/ }).click();
      await source.press("ControlOrMeta+Home");
      for (const key of ["ArrowDown", "ArrowDown", LINE_END]) await page.keyboard.press(key);
    }
    await change("前一天\r\n\r\n清晨\r\n\r\n傍晚\r\n\r\n夜里很静");
    if (mode === "源码") await expect(source).toHaveValue(/前一天/);
    else await expect(body(page)).toContainText("前一天");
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
  await button(page, "长篇").dragTo(button(page, "展开分组写作"));
  await expect(row).toContainText("写作 / 长篇");
  await button(page, "新建笔记本分组").click();
  await page.getByPlaceholder("分组名称").fill("资料");
  await page.keyboard.press("Enter");
  const groups = page.getByRole("button", { name: /^(展开|收起)分组/ });
  await groups.nth(1).dragTo(groups.first(), { targetPosition: { x: 30, y: 3 } });
  await expect(groups).toContainText(["资料", "写作"]);
  await append(page, "，");
  await button(page, "展开分组写作").click();
  await button(page, "管理笔记本长篇").click();
  await page.getByRole("menuitem", { name: "删除笔记本" }).click();
  await expect(row).toContainText("我的笔记");
  await append(page, "很浓");
  await row.dragTo(button(page, "每日笔记"));
  await expect.poll(stored).toMatchObject({ notebook: "每日笔记", content: "清晨有雾，很浓" });
});

test("the agent's link to a notebook shows just its notes", async ({ page, backend, account, note }) => {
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
  for (let visit = 0; visit < 2; visit++) {
    await page.locator("li[data-note-id]", { hasText: "目录" }).click();
    await body(page).getByText("@第一章").click();
    await expect(body(page)).toHaveText("清晨");
  }
});

test("a long list is scrolled to its end", async ({ page, backend, account }) => {
  await backend.lever("cloud-notes", { user: account.user.id, notes: 400 });
  await page.goto("/#/cloud-notes");
  await page.locator("li[data-note-id]").first().hover();
  await page.mouse.wheel(0, 100_000);
  await expect(page.getByText("第 1 章 读书")).toBeInViewport();
});

test("a phone leaves the editor only with its text saved", async ({ page, stored }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto("/#/cloud-notes");
  await button(page, "打开笔记本").click();
  await button(page, "小说").click();
  await page.getByText("第一章").click();
  await page.route("**/api/cloud-notes/*", (route) => route.abort());
  await append(page, "有雾");
  await button(page, "返回笔记列表").click();
  await expect(page.getByText("内容尚未保存，草稿已保留，请重试后返回")).toBeVisible();
  await page.unrouteAll();
  await button(page, "更多笔记操作").click();
  await page.keyboard.press("Escape");
  await expect(body(page)).toBeVisible();
  await body(page).press("ControlOrMeta+End");
  await page.keyboard.press("Enter");
  await button(page, "空行插入内容").click();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await expect(button(page, "打开笔记本")).toBeVisible();
  expect((await stored()).content).toBe("清晨有雾");
});
