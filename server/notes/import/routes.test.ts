/*
 * Sends archives built in memory through the real import route and checks the answer, the stored
 * notes and the uploads folder. Each test starts a backend of its own, kept in `server`, and acts
 * as the account in `me`; a test changes accounts by assigning `me` anew, since the helpers read
 * it at every call. The HTML cases alone go straight to `memosOf`. Archives that no packer would
 * write come from changing bytes in a finished one.
 */
import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import type { FlomoImportResult, QuickNote } from "common/notes";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { inGbk } from "../../../tests/support/documents";
import { exportOf, importForm, memo, PIXEL, pageOf, zipOf } from "../../../tests/support/flomo";
import { removeOwner } from "../../core/rooms";
import { startBackend } from "../../testing";
import { createQuickNotes } from "../notes";
import { memosOf } from "./memos";

/**
 * Shared by most memos here, so that their keys differ by text alone and their order rests on the
 * ids.
 */
const TIME = "2024-01-31 09:05:00";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
beforeEach(() => {
  server = startBackend();
  me = server.enter("chenyu");
});
afterEach(() => server.close());

const request = (path: string, init?: RequestInit) =>
  server.app.request(`/api${path}`, { ...init, headers: { Authorization: `Bearer ${me.token}` } });

async function send(archive: Buffer, isPreview = false) {
  const response = await request("/notes/import/flomo", {
    method: "POST",
    body: importForm(archive, isPreview),
  });
  return { status: response.status, ...((await response.json()) as FlomoImportResult & { error?: string }) };
}
const notes = async (): Promise<QuickNote[]> => (await me("GET /notes")).body;
/**
 * The folder may not exist before a first file is kept, which counts as empty.
 */
function uploads() {
  const folder = join(server.backend.folder, "uploads");
  return existsSync(folder) ? readdirSync(folder) : [];
}
/**
 * The number in the text gives each note its own key; equal ones would be merged as twins.
 */
const many = (count: number) =>
  Array.from({ length: count }, (_, index) => memo(TIME, `<p>第 ${index} 条</p>`));

// Each row holds a memo's HTML and the text expected from it. A bold blank gets no marks, as there
// are no words to enclose. The last row has about 4000 tags and so passes the limit of 5000, but
// its nesting exceeds 40; `spellOut` throws, and the memo comes out with an empty text.
test.each([
  ["<p>一</p><p>二<br></p><p></p><p>三 &lt;b&gt; &amp;</p>", "一\n二\n\n三 <b> &"],
  ["<p><strong>要点</strong>：<em>轻</em><b> </b></p>", "**要点**：*轻*"],
  ["<p>清单</p><ol><li><p>甲</p></li><li>乙<ul><li>丙</li></ul></li></ol>", "清单\n\n1. 甲\n2. 乙\n  - 丙"],
  ['<p>见<a href="https://a.example/?x=1&amp;y=2">这里</a>。</p>', "见这里 https://a.example/?x=1&y=2 。"],
  ['<p><a href="https://a.example">https://a.example</a></p>', "https://a.example"],
  ['<p><a href="javascript:alert(1)">点我</a><script>alert(1)</script></p>', "点我"],
  ["<pre><code>if (a &lt; b)\n  go()</code></pre>", "```\nif (a < b)\n  go()\n```"],
  [`<table><tr>${"<td></td>".repeat(99)}<td>宽</td></tr>${"<tr></tr>".repeat(100)}</table>`, "宽"],
  [`${"<i>".repeat(2000)}深${"</i>".repeat(2000)}`, ""],
])("HTML becomes the text of a note, case %#", (content, text) => {
  // Comparing the whole list also proves that the page gave exactly one memo, even where it could
  // not be read.
  expect([...memosOf(pageOf([memo(TIME, content)]))].map((found) => found.text)).toEqual([text]);
});

test("the preview stores nothing, the import all that can be taken", async () => {
  const archive = await exportOf(
    [
      memo(
        TIME,
        "<p>#读书/小说 好看</p>",
        '<img src="file/1/%E5%9B%BE.png"><audio src="file/1/录音.m4a"></audio>',
      ),
      memo("2023-12-01 23:59:59", "", '<img src="file/2/b.jpg"><img src="https://a.example/c.png">'),
      memo("2023-11-01 08:00:00", "<p>附件</p>", '<img src="file/3/fake.png"><a href="file/3/x.html">x</a>'),
      memo("2023-11-01 08:00:00", "<p>附件</p>"),
      memo("2023-02-30 08:00:00", "<p>没有这一天</p>"),
      memo(TIME, "<p> </p>"),
    ],
    {
      "file/1/图.png": PIXEL,
      "file/1/录音.m4a": "sound",
      "file/2/b.jpg": PIXEL,
      "file/3/fake.png": "<svg onload=alert(1)>",
      "file/3/x.html": pageOf(many(1)),
      "file/4/nobody.png": PIXEL,
      "file/.DS_Store": "",
    },
  );
  // Of six memos, 30 February and the blank one are invalid and the second "附件" is a twin, so 6 -
  // 2 - 3 = 1 duplicate. Skipped are the web address, the fake picture, the HTML page in the file
  // folder and the picture that no note names. `.DS_Store` is dropped when the archive is opened
  // and counts nowhere.
  const found = { total: 6, ready: 3, duplicates: 1, invalid: 2, images: 2, attachments: 1, skippedFiles: 4 };
  const preview = await send(archive, true);
  expect(preview).toMatchObject({ ...found, imported: 0 });
  expect(preview.samples[0]).toEqual({
    created_at: TIME,
    content: "#读书/小说 好看",
    images: 1,
    attachments: 1,
  });
  // Must be asked before the real import, which fills both.
  expect([await notes(), uploads()]).toEqual([[], []]);

  // The same counts again: had the preview left records behind, these notes would now be
  // duplicates.
  expect(await send(archive)).toMatchObject({
    ...found,
    imported: 3,
    importedImages: 2,
    importedAttachments: 1,
  });
  const [first, second, third] = await notes();
  expect(first).toMatchObject({ created_at: TIME, tags: ["读书/小说"] });
  // The ending follows the content, not the name: the bytes are a PNG, so `b.jpg` is stored as
  // `.png` and keeps its old name in the brackets.
  expect(second?.content).toMatch(/^!\[b\.jpg\]\(\/uploads\/\w+\.png\)$/);
  expect(third?.content).toBe("附件");
  // Takes the two stored names out of the text, which also proves that the percent-encoded address
  // found its file.
  const [, picture, sound] =
    /^#读书\/小说 好看\n!\[图\.png\]\(\/uploads\/(.+)\)\n\[录音\.m4a\]\(\/uploads\/(.+)\)$/.exec(
      first?.content ?? "",
    ) ?? [];
  expect(Buffer.from(await (await request(`/notes/images/${picture}`)).arrayBuffer())).toEqual(PIXEL);
  expect((await request(`/notes/images/${sound}`)).headers.get("Content-Disposition")).toMatch(/^attachment/);
});

test("a second import doubles nothing, brings lacking files and leaves the user's changes", async () => {
  const memos = [
    memo(TIME, "<p>缺图</p>", '<img src="file/a.png">'),
    memo(TIME, "<p>有图</p>", '<img src="file/b.png">'),
    memo(TIME, "<p>要扔掉</p>"),
  ];
  // `file/a.png` is named but not packed, so its note comes in without a picture.
  await send(await exportOf(memos, { "file/b.png": PIXEL }));
  // Notes are written from the end of the export, so the first memo gets the latest id and is
  // listed first.
  const [lacking, whole, unwanted] = await notes();
  await me(`PUT /notes/${lacking?.id}`, { content: "改过" });
  await me(`PUT /notes/${whole?.id}`, { content: "图已删去" });
  await me(`DELETE /notes/${unwanted?.id}`);

  const complete = await exportOf(memos, { "file/a.png": PIXEL, "file/b.png": PIXEL });
  // All three count as duplicates, even the deleted note, because the import records outlast it.
  // Only `file/a.png` is absent from its note's record and is added; `file/b.png` is on record, so
  // the picture that the user took out stays out.
  expect(await send(complete)).toMatchObject({
    imported: 0,
    duplicates: 3,
    repairedNotes: 1,
    repairedAttachments: 1,
  });
  // The repair added the file's key to the record, so a third run finds nothing lacking.
  expect(await send(complete)).toMatchObject({ imported: 0, repairedAttachments: 0 });
  const texts = (await notes()).map(({ content }) => content);
  expect(texts).toEqual([expect.stringMatching(/^改过\n!\[a\.png\]\(.+\)$/), "图已删去"]);
  expect(uploads()).toHaveLength(2);

  me = server.enter("linmo");
  // Records belong to one account, so for another all three notes are new.
  expect(await send(complete, true)).toMatchObject({ ready: 3, duplicates: 0 });
});

test("the words of recordings stand before them, and a note is known again without", async () => {
  const recording = (name: string, words = "") =>
    `<div class="audio-player"><audio src="file/${name}.m4a"></audio>${words && `<div class="audio-player__content">${words}</div>`}</div>`;
  // Called without words, it gives the same memos and files with no transcripts. The second and
  // third memo have the same time and no typed text, hence the same key, and become one note.
  // `lost.m4a` is never packed.
  const archiveWith = (...[first = "", second = "", lost = ""]: string[]) =>
    exportOf(
      [
        memo(TIME, "<p>开会</p>", recording("a", first) + recording("b") + recording("c", second)),
        memo(TIME, "", recording("d", first)),
        memo(TIME, "", recording("e", second)),
        memo("2024-01-30 08:00:00", "", recording("lost", lost)),
      ],
      Object.fromEntries(["a", "b", "c", "d", "e"].map((name) => [`file/${name}.m4a`, name])),
    );
  // Stored names are cut out, as they cannot be known beforehand.
  const texts = async () =>
    (await notes()).map(({ content }) => content.replace(/\(\/uploads\/\w+\.m4a\)/g, ""));
  const spoken = await archiveWith("<p>先说预算</p><p>再说人手</p>", "散会", "只剩文字");

  expect((await send(spoken, true)).samples[0]?.content).toBe("开会\n先说预算\n再说人手\n散会");
  // Four memos make three notes. The last has no file to bring and is kept for its words alone.
  expect(await send(spoken)).toMatchObject({ imported: 3, importedAttachments: 5 });
  const stored = [
    "开会\n先说预算\n再说人手\n散会\n[a.m4a]\n[b.m4a]\n[c.m4a]",
    "先说预算\n再说人手\n散会\n[d.m4a]\n[e.m4a]",
    "只剩文字",
  ];
  expect(await texts()).toEqual(stored);
  expect(await send(spoken)).toMatchObject({ imported: 0, duplicates: 4, repairedNotes: 0 });
  expect(await texts()).toEqual(stored);

  me = server.enter("linmo");
  // Without its words the last memo has neither text nor file and is invalid.
  expect(await send(await archiveWith())).toMatchObject({ imported: 2, invalid: 1 });
  // Keys are made from time and typed text, so the two notes are known despite their new words,
  // which are not added. Only the last memo is new: 4 - 0 - 1 = 3 duplicates.
  expect(await send(spoken)).toMatchObject({ imported: 1, duplicates: 3, repairedNotes: 0 });
});

test("an import that broke off is completed by the next, and two never run at once", async () => {
  const pictures = ["file/a.png", "file/b.png"];
  // The pictures' notes stand first and are therefore written last, after the 1498 plain ones.
  const archive = await exportOf(
    [...pictures.map((path) => memo(TIME, path, `<img src="${path}">`)), ...many(1498)],
    Object.fromEntries(pictures.map((path) => [path, PIXEL])),
  );
  const { data } = server.backend;
  const { transaction } = data;
  // Lets transactions through until a note is present, then throws: the first batch stays and the
  // next one fails.
  const failing = vi.spyOn(data, "transaction").mockImplementation((work) => {
    if (createQuickNotes(server.backend).present(me.userId).length > 0) throw new Error("disk full");
    return transaction(work);
  });
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  expect((await send(archive)).status).toBe(500);
  failing.mockRestore();
  logged.mockRestore();
  const before = (await notes()).length;
  // Without a batch that was kept, the repeat would be an ordinary first import and prove nothing.
  expect(before).toBeGreaterThan(0);

  // Either request may win, so the answers are sorted by status to put the success before the 409.
  const answers = (await Promise.all([send(archive), send(archive)])).sort((a, b) => a.status - b.status);
  expect(answers).toMatchObject([{ imported: 1500 - before, duplicates: before }, { status: 409 }]);
  expect(await notes()).toHaveLength(1500);
  // The break came before the turn of the first picture's note.
  expect(uploads().length).toBeLessThan(4);
});

test("nothing is written for an account that is deleted while its import runs", async () => {
  const { backend } = server;
  const { transaction } = backend.data;
  // The microtask waits until the synchronous transaction has returned, so the account goes right
  // after the first batch, while the import is still running.
  vi.spyOn(backend.data, "transaction").mockImplementationOnce((work) => {
    queueMicrotask(() => removeOwner(backend, me.userId));
    return transaction(work);
  });
  expect((await send(await exportOf(many(1500)))).status).toBe(401);
  // Asks the store directly, since the account can no longer sign its requests.
  expect(createQuickNotes(backend).present(me.userId)).toEqual([]);
});

/** Changes the bytes of a finished archive, as no packer would. */
const swapped = (archive: Buffer, from: Buffer, to: Buffer) =>
  Buffer.from(
    archive.toString("latin1").replaceAll(from.toString("latin1"), () => to.toString("latin1")),
    "latin1",
  );

test("names in the charset of a Chinese Windows are read", async () => {
  const page = pageOf([memo(TIME, "", '<img src="file/图片.png">')]);
  // The placeholder has four bytes, as "图片" has in GBK, so swapping them leaves every length and
  // offset in the archive valid.
  const archive = await zipOf({ "index.html": page, "file/XXXX.png": PIXEL });
  // These bytes would also pass for UTF-8 but hold no Chinese characters that way, so the names
  // are read as GBK.
  expect(await send(swapped(archive, Buffer.from("XXXX"), inGbk("图片")))).toMatchObject({
    importedImages: 1,
  });
});

const sound = () => exportOf([...many(1), memo(TIME, "", '<img src="file/a.png">')], { "file/a.png": PIXEL });
/** With a number changed in the directory's entry of the last file. */
async function claiming(offset: number, value: number) {
  const archive = await sound();
  // An entry of the ZIP directory begins with this signature; the flags stand at offset 8, the
  // checksum at 16 and the unpacked size at 24. Four bytes are written, so at offset 8 the
  // compression method is set too: 0x80001 means encrypted and method 8.
  archive.writeUInt32LE(value, archive.lastIndexOf("PK\x01\x02") + offset);
  return archive;
}

test("a file that unpacks to more than a whole archive may have is left out unread", async () => {
  // 101 MB is too much for one file but within the 500 MB for all, so the archive is accepted. The
  // picture's note has no text and falls away with it, which leaves one import.
  expect(await send(await claiming(24, 101 * 2 ** 20))).toMatchObject({ imported: 1, skippedFiles: 1 });
});

async function twoPagesOf(megabytes: number) {
  const archive = await zipOf({ "a.html": pageOf(many(1)), "b.html": pageOf(many(1)) });
  // With two entries, the first and the last signature reach both. Each page claims its size
  // alone, so 30 MB stays under the limit of 50 and only the sum of 60 exceeds it.
  for (const entry of [archive.indexOf("PK\x01\x02"), archive.lastIndexOf("PK\x01\x02")])
    archive.writeUInt32LE(megabytes * 2 ** 20, entry + 24);
  return archive;
}
/**
 * The page is a proper one, so only the path beside it can be the reason for a refusal.
 */
const beside = (path: string) => zipOf({ "index.html": pageOf(many(1)), [path]: "x" });

// Each row gives a name, a way to build the archive and a part of the expected message. Archives
// are built inside the test, so the large ones are not all held at once. A wrong checksum shows
// only when the file has been read to its end, which happens before the first write.
test.each<[string, () => Promise<Buffer> | Buffer, string]>([
  ["no archive", () => Buffer.from("hello"), "不是 ZIP"],
  ["half an archive", async () => (await sound()).subarray(0, 300), "已损坏"],
  ["no export", () => zipOf({ "index.html": "<p>你好</p>" }), "没有找到 flomo 笔记"],
  ["a path upwards", () => beside("../evil.png"), "包外的路径"],
  ["a path upwards on Windows", () => beside("file\\..\\..\\evil.png"), "包外的路径"],
  ["an absolute path", () => beside("/etc/evil.png"), "包外的路径"],
  ["a password", () => claiming(8, 0x80001), "设有密码"],
  ["a wrong checksum", () => claiming(16, 1), "已损坏"],
  ["more content than it admits", () => claiming(24, 10), "已损坏"],
  ["too much content", () => claiming(24, 501 * 2 ** 20), "解压后超过 500 MB"],
  ["too much text in several pages", () => twoPagesOf(30), "笔记正文超过 50 MB"],
  [
    "too many files",
    () => zipOf(Object.fromEntries(Array.from({ length: 20_001 }, (_, n) => [n, ""]))),
    "超过 20000 个",
  ],
  ["too large an archive", () => Buffer.alloc(100 * 2 ** 20 + 1), "不能超过 100 MB"],
])("%s is refused, and nothing is imported", async (_, archive, reason) => {
  const { status, error } = await send(await archive());
  // 413 stands for too large, 400 for the other refusals.
  expect([400, 413]).toContain(status);
  expect(error).toContain(reason);
  expect([await notes(), uploads()]).toEqual([[], []]);
});
