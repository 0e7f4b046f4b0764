/*
 * Drives the tag routes over requests to a backend started anew for each test, and checks both the
 * note texts and the tag counts after every kind of change. The helpers write notes one after
 * another and read them back in the order of writing, so expectations can follow the order of the
 * input.
 */
import type { QuickNote, QuickNoteTag } from "common/notes";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";
import { QUICK_NOTE } from "./notes";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
beforeEach(() => {
  server = startBackend();
  me = server.enter("chenyu");
});
afterEach(() => server.close());

/**
 * The tag 工作 counts 2 once the last text is in the trash: 工作/周报 lies below it and the second text
 * carries it. The mentions in backticks and in link text are no tags, and 工作室 is a different tag
 * although it begins alike.
 */
const TEXTS = ["周报 #工作/周报 `#工作` [#工作](x)", "#工作室 #工作", "#家", "扔掉的 #工作"];

async function writeAll(texts: string[]) {
  for (const content of texts) await me("POST /notes", { content });
}
const tag = (name: string) => `/tags/${encodeURIComponent(name)}`;
/**
 * The route answers with the newest note first; reversing restores the order of writing.
 */
const texts = async (query = ""): Promise<string[]> =>
  (await me(`GET /notes${query}`)).body.map(({ content }: QuickNote) => content).reverse();
const counts = async () =>
  Object.fromEntries((await me("GET /tags")).body.map(({ name, count }: QuickNoteTag) => [name, count]));

async function writeAndThrowAwayLast() {
  await writeAll(TEXTS);
  // The newest note heads the list, so index 0 is the text written last.
  await me(`DELETE /notes/${(await me("GET /notes")).body[0].id}`);
}

test("tags are listed by name and count what choosing them shows", async () => {
  await writeAndThrowAwayLast();
  expect((await me("GET /tags")).body).toEqual([
    { name: "工作", count: 2 },
    { name: "工作/周报", count: 1 },
    { name: "工作室", count: 1 },
    { name: "家", count: 1 },
  ]);
});

test("a renamed tag takes those below it along, in the texts and by whole segments", async () => {
  await writeAndThrowAwayLast();
  expect((await me(`PUT ${tag("工作")}`, { newName: "事业/本职" })).status).toBe(200);
  expect(await texts()).toEqual(["周报 #事业/本职/周报 `#工作` [#工作](x)", "#工作室 #事业/本职", "#家"]);
  expect(await texts("?trash=true")).toEqual(["扔掉的 #事业/本职"]);
  expect(await counts()).toEqual({ "事业/本职": 2, "事业/本职/周报": 1, 工作室: 1, 家: 1 });
  // Index 1 is the second text, as only the note with 家 is newer. One rename raises its revision
  // once, to 2.
  expect((await me("GET /notes")).body[1]).toMatchObject({ tags: ["工作室", "事业/本职"], revision: 2 });

  // One encoded segment of the path.
  await me(`PUT ${tag("事业/本职/周报")}`, { newName: "周报" });
  expect(await counts()).toMatchObject({ "事业/本职": 1, 周报: 1 });

  // Refused for different reasons: 家 is taken, `m²` and `甲 乙` cannot be read back whole as one
  // hashtag, and the blank is empty after trimming.
  for (const newName of ["家", "m²", "甲 乙", " "]) {
    const { status, body } = await me(`PUT ${tag("工作室")}`, { newName });
    expect([newName, status, body.error]).toEqual([newName, 400, expect.stringMatching(/标签/)]);
  }
  expect(await counts()).toMatchObject({ 工作室: 1 });
});

test("a merge joins the notes of both tags and tells how many changed", async () => {
  await writeAll(["#a #b", "#a/x", "#a/b/y", "#c"]);
  // `#a #b` becomes b alone, `#a/x` becomes b/x and `#a/b/y` becomes b/b/y, so three notes change.
  // b/b is missing from the counts because no note carries it itself.
  expect((await me(`POST ${tag("a")}/merge`, { to: "b" })).body).toEqual({ updated: 3 });
  expect(await counts()).toEqual({ b: 3, "b/x": 1, "b/b/y": 1, c: 1 });
  expect((await me("GET /notes")).body.at(-1).tags).toEqual(["b"]);
  // Here the target lies below the source. b moves to b/x and b/b/y to b/x/b/y, while b/x stays,
  // which leaves two changed notes.
  expect((await me(`POST ${tag("b")}/merge`, { to: "b/x" })).body).toEqual({ updated: 2 });
  expect(await counts()).toEqual({ "b/x": 3, "b/x/b/y": 1, c: 1 });
  expect((await me(`POST ${tag("无")}/merge`, { to: "c" })).body).toEqual({ updated: 0 });
});

test("deleting a tag keeps the words, or puts its notes into the trash", async () => {
  await writeAll(["周报 #工作/周报。", "#工作室", "#家 `#家`"]);
  await me(`DELETE ${tag("工作")}`);
  expect(await texts()).toEqual(["周报 工作/周报。", "#工作室", "#家 `#家`"]);
  // The note goes to the trash with its hashtag still in the text, unlike the plain delete above,
  // which strips the sign and keeps the words.
  await me(`DELETE ${tag("家")}?delete_notes=true`);
  expect([await counts(), await texts("?trash=true")]).toEqual([{ 工作室: 1 }, ["#家 `#家`"]]);
});

test("a change that fails half-way changes no note", async () => {
  // The remainder gives project numbers 0 to 6, so the single `\d` in the last check fits every
  // text. No note carries 工作 itself; the rename reaches them only through the tags below it.
  await writeAll(Array.from({ length: 200 }, (_, index) => `第 ${index} 条 #工作/项目${index % 7}`));
  const { data } = server.backend;
  const before = await texts();
  const failing = () =>
    data.transaction(() => {
      const notes = data.collection(QUICK_NOTE);
      for (const { id } of notes.list(me.userId).slice(0, 100)) notes.update(me.userId, id, {});
      throw new Error("power cut");
    });
  expect(failing).toThrow("power cut");
  expect(await texts()).toEqual(before);
  await me(`PUT ${tag("工作")}`, { newName: "事业" });
  expect((await texts()).every((text) => /#事业\/项目\d$/.test(text))).toBe(true);
});
