/*
 * Drives a cloud note in a real browser and checks what surrounds its text: the downloaded
 * archive, the links to tasks, events and other notes, and the attachments. Each test makes its
 * notes through `backend.call`, opens one by the `note` parameter in the hash, and from there acts
 * through roles and labels as a user would. Files that have to exist without the page's doing go
 * in through `upload`, and the note's actions are reached through `fromMoreMenu`.
 */
import type { Page } from "@playwright/test";
import type { CloudNote } from "common/cloud-notes";
import type { Account, Backend } from "./support/backend";
import { readArchive } from "./support/readArchive";
import { expect, test } from "./support/test";

/**
 * Two checks rest on this picture: the archive must give back exactly these bytes, and the preview
 * of the last test must report a natural width of 1. A replacement has to be one pixel wide as
 * well.
 */
const PIXEL = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==",
  "base64",
);

/**
 * Sends the file past the page, with the account's own token. No Content-Type is given, because
 * fetch derives it from the FormData along with the multipart boundary; a header written by hand
 * would lack that boundary. `field` differs by route: `image` for pictures in the text, `file` for
 * attachments.
 */
async function upload(backend: Backend, { token }: Account, path: string, field: string, file: File) {
  const body = new FormData();
  body.set(field, file);
  const headers = { Authorization: `Bearer ${token}` };
  const response = await fetch(`${backend.origin}/api${path}`, { method: "POST", headers, body });
  return (await response.json()) as { id: number; url: string };
}

async function fromMoreMenu(page: Page, name: string) {
  await page.getByRole("button", { name: "更多笔记操作" }).click();
  await page.getByRole("menuitem", { name }).click();
}

test("a note with images leaves as an archive that shows them from disk", async ({
  page,
  backend,
  account,
}, info) => {
  const image = new File([PIXEL], "图.png", { type: "image/png" });
  const { url } = await upload(backend, account, "/notes/upload", "image", image);

  // Makes a note, downloads it through the menu and returns the Markdown from the unpacked
  // archive. `title` has to be among the fields, since both the message and the name of the .md
  // entry are built from it.
  async function download(fields: Partial<CloudNote>) {
    const { id } = await backend.call<CloudNote>(account, "/cloud-notes", fields);
    await page.goto(`/#/cloud-notes?note=${id}`);
    // On the second call only the hash changes, so the page is not loaded anew and may still show
    // the earlier note. Waiting for the title keeps the menu from downloading that one.
    await expect(page.getByPlaceholder("无标题")).toHaveValue(fields.title ?? "");
    // The wait has to begin before the click, or a quick download would be over before anyone
    // listens. It is awaited only after the message has been checked.
    const arrival = page.waitForEvent("download");
    await fromMoreMenu(page, "下载笔记");
    await expect(page.getByText(`已下载「${fields.title}」和 1 张图片`)).toBeVisible();
    const files = readArchive(await (await arrival).path(), info.outputPath(`${id}`));
    expect(files["images/image-001.png"]).toEqual(PIXEL);
    return files[`${fields.title}.md`]?.toString();
  }

  expect(await download({ title: "游记", content: `山 ![远山](${url})` })).toBe(
    "# 游记\n\n山 ![远山](images/image-001.png)\n",
  );
  // Here the picture stands only in `content_html`, while `content` is the bare word, so the
  // archive must draw on the HTML to include it.
  expect(
    await download({ title: "旧稿", content: "山", content_html: `<p>山<img src="${url}"></p>` }),
  ).toContain('src="images/image-001.png"');
});

test("a note is linked to a task and to another note, which links back", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/todos", { title: "订会议室" });
  await backend.call(account, "/calendar-events", { title: "晨跑", start_time: "2099-05-03T06:00:00+08:00" });
  await backend.call(account, "/cloud-notes", { title: "年度计划", content: "## 三个目标" });
  // The open checkbox in the text counts as a linked item too: the links menu later offers to
  // unlink it, though nothing here has linked it.
  const { id } = await backend.call<CloudNote>(account, "/cloud-notes", {
    title: "周会",
    content: "- [ ] 发纪要",
  });
  await page.goto(`/#/cloud-notes?note=${id}`);
  const menu = page.getByLabel("链接工具菜单");
  async function fromLinksMenu(name: string) {
    await fromMoreMenu(page, "链接与关联");
    await menu.getByRole("button", { name }).click();
  }

  await fromLinksMenu("关联待办或日程");
  await page.getByRole("dialog", { name: "关联事项" }).getByRole("button", { name: "订会议室" }).click();
  await expect(page.getByText("没有可关联的待办")).toBeVisible();
  await page.getByRole("tab", { name: "日程" }).click();
  await page.getByRole("button", { name: "晨跑" }).click();
  await expect(page.getByText("没有可关联的日程")).toBeVisible();
  await page.keyboard.press("Escape");
  await fromLinksMenu("取消关联发纪要");
  await expect(menu.getByRole("link")).toHaveText(["订会议室", "晨跑"]);
  // Six in the morning at +08:00 is still 22:00 on May 2 in UTC, so a date cut from the UTC form
  // would fail here.
  await expect(menu.getByRole("link", { name: "晨跑" })).toHaveAttribute("href", /date=2099-05-03$/);

  await menu.getByRole("button", { name: "插入笔记链接" }).click();
  await expect(page.getByPlaceholder("按标题或正文搜索")).toBeFocused();
  // The word stands only in the body of 年度计划, under its heading, so a hit shows that the search
  // reads more than titles.
  await page.keyboard.insertText("目标");
  await page.getByRole("dialog", { name: "插入笔记链接" }).getByRole("button", { name: "年度计划" }).click();
  await fromLinksMenu("笔记关联与反向链接");
  await page.getByRole("region", { name: "本文链接到" }).getByRole("button", { name: "年度计划" }).click();
  await expect(page.getByPlaceholder("无标题")).toHaveValue("年度计划");
  await fromLinksMenu("笔记关联与反向链接");
  await expect(page.getByRole("region", { name: "链接到本文" })).toContainText("周会");
});

test("hostile attachments run nothing, and a recording is kept when its panel closes", async ({
  page,
  backend,
  account,
}) => {
  // Runs before the page's own scripts and replaces the microphone with a stream made by Web
  // Audio, so recording needs neither a device nor a permission.
  await page.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = async () =>
      new AudioContext().createMediaStreamDestination().stream;
  });
  const { id } = await backend.call<CloudNote>(account, "/cloud-notes", { title: "资料" });
  await page.goto(`/#/cloud-notes?note=${id}`);
  await fromMoreMenu(page, "附件");
  const panel = page.getByRole("dialog", { name: "附件", exact: true });
  const script = "<script>top.document.title='失守'</script>";
  async function preview(name: string, mimeType: string, text: string) {
    await panel.locator("input[type=file]").setInputFiles({ name, mimeType, buffer: Buffer.from(text) });
    await panel.getByTitle(`预览 ${name}`).click();
    return page.getByRole("dialog", { name });
  }

  const frame = (await preview("网页.html", "text/html", `中文${script}`)).locator("iframe");
  await expect(frame).toHaveAttribute("sandbox", "");
  // The tags themselves are expected as visible text. Had the file been parsed as HTML, the script
  // element would have swallowed them and the body's text would lack `<script>`.
  await expect(frame.contentFrame().locator("body")).toHaveText(`中文${script}`);
  await page.keyboard.press("Escape");
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${script}</svg>`;
  const image = (await preview("图.svg", "image/svg+xml", drawing)).getByRole("img", { name: "图.svg" });
  // The width of 9 comes from the drawing's own attribute, so it proves that the SVG was really
  // rendered. Inside an img element a browser runs no script of an SVG.
  await expect(image).toHaveJSProperty("naturalWidth", 9);
  await expect(image).toHaveAttribute("src", /^data:/);
  await page.keyboard.press("Escape");

  await panel.getByRole("button", { name: "录制语音" }).click();
  // Recording must be under way before the panel closes, otherwise there would be nothing to keep.
  await expect(panel.getByRole("button", { name: "停止并保存录音" })).toBeVisible();
  await panel.getByRole("button", { name: "关闭附件" }).click();
  await fromMoreMenu(page, "附件");
  await expect(panel.getByTitle(/^预览 录音-.*Z\.webm$/)).toBeVisible();
});

test("a chip finds the file that another device attached a moment ago", async ({
  page,
  backend,
  account,
}) => {
  const { id } = await backend.call<CloudNote>(account, "/cloud-notes", { title: "资料" });
  // The page has to fetch its list of attachments before the upload below, so that the list it
  // holds lacks the new file. The wait is set up ahead of `goto` to catch that first answer.
  const listed = page.waitForResponse(`**/cloud-notes/${id}/attachments`);
  await page.goto(`/#/cloud-notes?note=${id}`);
  await listed;
  const file = new File([PIXEL], "照片.png", { type: "image/png" });
  const attachment = await upload(backend, account, `/cloud-notes/${id}/attachments`, "file", file);
  // The first chip names the file just uploaded, the second an id expected to belong to no
  // attachment, which must end in a message instead of a preview.
  const content = `[📎 照片.png](attachment:${attachment.id}) [📎 旧.pdf](attachment:999999)`;
  await backend.call(account, `/cloud-notes/${id}`, { content }, "PUT");

  const chips = page.locator("[data-note-attachment-id]");
  await chips.first().click();
  await expect(page.getByRole("img", { name: "照片.png" })).toHaveJSProperty("naturalWidth", 1);
  await page.getByRole("button", { name: "关闭附件预览" }).click();
  await chips.last().click();
  await expect(page.getByText("附件已不存在")).toBeVisible();
});
