/*
 * Runs the download of a note from its Markdown to the finished archive, and checks the file
 * names. `fetch` and `location` are stubs, set before each test and taken away after it, and an
 * address that the table of answers lacks gets a 404.
 */
import JSZip from "jszip";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { prepareCloudNoteDownload } from "./download-images";
import { notebookFileName, noteFileName } from "./file-names";

/**
 * The parameter after the type checks that only the part before the semicolon is compared.
 */
const png = (body: BodyInit = "png", headers = {}) =>
  new Response(body, { headers: { "Content-Type": "image/png; x=1", ...headers } });

/**
 * One answer declares 21 MB but sends three bytes, so only the check of the header can refuse it.
 * The endless one declares no length, so only the count during reading can.
 */
const ANSWERS: Record<string, () => Response> = {
  "/api/notes/images/a.png": png,
  "/api/cloud-notes/attachments/7/download": png,
  "https://x.cn/b": png,
  "https://x.cn/page": () => new Response("<p>"),
  "https://x.cn/declared": () => png("png", { "Content-Length": `${21 * 2 ** 20}` }),
  "https://x.cn/endless": () =>
    png(new ReadableStream({ pull: (out) => out.enqueue(new Uint8Array(2 ** 20)) })),
};

const fetched = vi.fn(async (url: string, { signal }: RequestInit) => {
  // This request never answers by itself and fails only when its signal is aborted.
  if (url.endsWith("silent")) await new Promise((_, reject) => signal?.addEventListener("abort", reject));
  return ANSWERS[url]?.() ?? new Response("", { status: 404 });
});

beforeEach(() => {
  fetched.mockClear();
  vi.stubGlobal("fetch", fetched);
  vi.stubGlobal("location", new URL("http://localhost/"));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

test("each image is packed once, in the order of its first mention, and nothing else in the text changes", async () => {
  const text = (first: string, second: string, third: string) =>
    `甲_ ![一](${first}) ![坏](https://x.cn/page) ${second}\n\n\`![码](/uploads/c.png)\` ![再](${first}) ![附](${third})\n\n[REF]: https://x.cn/b "题"\n`;
  const markdown = text("/uploads/a.png", "![二][ref]", "/api/cloud-notes/attachments/7/download");
  vi.stubEnv("TZ", "Asia/Shanghai");
  vi.setSystemTime("2026-12-30T07:30:00+08:00");
  const { blob, ...result } = await prepareCloudNoteDownload(markdown, "笔记.md");

  expect(result).toEqual({ filename: "笔记.zip", imageCount: 3, externalFailures: 1 });
  // Five images stand in the text, but "a.png" is mentioned twice and so fetched once. The one
  // inside the code span is no image.
  expect(fetched).toHaveBeenCalledTimes(4);
  const archive = await JSZip.loadAsync(await blob.arrayBuffer());
  // The page that is no image was second in the text and keeps its number, so the paths jump from
  // 001 to 003.
  expect(await archive.file("笔记.md")?.async("text")).toBe(
    text("images/image-001.png", '![二](images/image-003.png "题")', "images/image-004.png"),
  );
  // The time on the user's clock, which is all that an archive holds.
  const times = new Set(Object.values(archive.files).map(({ date }) => date.toJSON()));
  // JSZip reads the zoneless time as UTC, so 07:30 in Shanghai appears with a `Z`, not as 23:30 of
  // the day before.
  expect([...times]).toEqual(["2026-12-30T07:30:00.000Z"]);
  expect(await archive.file("阅读说明.txt")?.async("text")).toContain("部分外链图片未能打包");
});

test("a note of which no image arrives stays a Markdown file", async () => {
  // The `javascript:` address is no source at all, so it does not count as a failure.
  const result = await prepareCloudNoteDownload("![](https://x.cn/gone) ![](javascript:x)", "笔记.md");
  expect(result).toMatchObject({ filename: "笔记.md", imageCount: 0, externalFailures: 1 });
});

test.each([
  ["笔记图片读取失败", "![](/uploads/gone.png)"],
  ["单张图片超过 20 MB", "![](https://x.cn/declared)"],
  ["笔记图片过大", "![](https://x.cn/endless)"],
  ["笔记图片超过 200 张", Array.from({ length: 201 }, (_, index) => `![](https://x.cn/${index})`).join("")],
])("fails with %s", async (message, markdown) => {
  await expect(prepareCloudNoteDownload(markdown, "笔记.md")).rejects.toThrow(message);
});

test("gives up on a site that does not answer", async () => {
  vi.useFakeTimers();
  // The expectation is attached before the clock moves, or the rejection would come while nothing
  // handles it.
  const failing = expect(prepareCloudNoteDownload("![](https://x.cn/silent)", "a.md")).rejects.toThrow(
    "超时",
  );
  await vi.advanceTimersByTimeAsync(60_000);
  await failing;
});

test("file names suit every system", () => {
  // An emoji takes two UTF-16 units, so a cut by string length would keep only 30 of them.
  expect(["con", "?", "...", "a/b. ", "😀".repeat(61)].map(noteFileName)).toEqual([
    "_con.md",
    "_.md",
    "无标题.md",
    "a_b.md",
    `${"😀".repeat(60)}.md`,
  ]);
  expect(notebookFileName("a/b", "2026-05-04")).toBe("a_b-2026-05-04.md");
});
