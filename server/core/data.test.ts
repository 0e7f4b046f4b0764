import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Bulky } from "./bulky";
import { type Data, openData, type Stored } from "./data";
import { BadFolder, FolderInUse } from "./databases";
import { Refusal } from "./http";
import { defineBulkyKind, defineKind } from "./kinds";

/** Room for one million bytes of long texts. */
vi.mock("node:v8", async (load) => ({
  ...(await load<typeof import("node:v8")>()),
  getHeapStatistics: () => ({ heap_size_limit: 8_000_000 }),
}));

interface Note extends Stored {
  text: string;
}
const NOTE = defineKind<Note>("note");
const TASK = defineKind<Note>("task");
const VERSION = defineBulkyKind<Bulky & { text: string }>("version");

let folder: string;
let data: Data;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "records-"));
  data = openData(folder);
});
afterEach(() => {
  data.close();
  rmSync(folder, { recursive: true });
});

test("a second start finds every record with its revision, and never reuses an id", () => {
  const notes = data.collection(NOTE);
  const first = notes.insert(1, { text: "买菜" });
  notes.update(1, first.id, { text: "买菜和水果" });
  const last = notes.insert(1, { text: "临时" });
  notes.remove(1, last.id);
  data.close();

  data = openData(folder);
  const reopened = data.collection(NOTE);
  expect(reopened.list(1)).toEqual([{ id: first.id, revision: 2, text: "买菜和水果" }]);
  expect(reopened.list(2)).toEqual([]);
  expect(reopened.insert(1, { text: "新" }).id).toBeGreaterThan(last.id);
});

test("records share one hidden class, so that thousands are gone through quickly", () => {
  setFlagsFromString("--allow-natives-syntax");
  const haveSameClass = new Function("one", "other", "return %HaveSameMap(one, other)");
  const haveOneClass = (records: readonly Note[]) => records.every((note) => haveSameClass(note, records[0]));
  // The engine goes another way after the first few.
  for (let count = 0; count < 100; count++) data.collection(NOTE).insert(1, { text: "记" });
  data.close();

  data = openData(folder);
  const notes = data.collection(NOTE);
  const loaded = notes.list(1);
  const changed = loaded.map(({ id }) => notes.update(1, id, { text: "改" }));
  const again = changed.map(({ id }) => notes.update(1, id, { text: "再改" }));
  expect([loaded, changed, again].map(haveOneClass)).toEqual([true, true, true]);
});

test("a failed transaction leaves neither rows nor remembered records behind", () => {
  const notes = data.collection(NOTE);
  const kept = notes.insert(1, { text: "原文" });
  expect(() =>
    data.transaction(() => {
      notes.update(1, kept.id, { text: "改了一半" });
      data.transaction(() => notes.insert(1, { text: "新的" }));
      throw new Error("stop");
    }),
  ).toThrow("stop");
  expect(notes.list(1)).toEqual([{ id: kept.id, revision: 1, text: "原文" }]);
});

test("a refusal before any write costs no reading of the records", () => {
  const notes = data.collection(NOTE);
  const kept = notes.insert(1, { text: "原文" });
  expect(() => data.transaction(() => notes.update(2, kept.id, { text: "别人的" }))).toThrow();
  expect(notes.get(1, kept.id)).toBe(kept);
});

test("a part that fails inside a transaction is undone alone", () => {
  const notes = data.collection(NOTE);
  data.transaction(() => {
    notes.insert(1, { text: "留下" });
    const part = () => {
      notes.insert(1, { text: "撤销" });
      throw new Error("stop");
    };
    expect(() => data.transaction(part)).toThrow("stop");
  });
  expect(notes.list(1).map(({ text }) => text)).toEqual(["留下"]);
});

test("a second process on the same folder is refused while the first one runs", () => {
  expect(() => openData(folder)).toThrow(FolderInUse);
  expect(data.collection(NOTE).list(1)).toEqual([]);
});

test("a backup copied over the folder of a killed server brings back its own records alone", () => {
  const notes = data.collection(NOTE);
  notes.insert(1, { text: "备份前" });
  data.close();
  const [backup, killed] = [mkdtempSync(`${folder}-backup`), mkdtempSync(`${folder}-killed`)];
  cpSync(folder, backup, { recursive: true });

  data = openData(folder);
  for (let index = 0; index < 200; index++) data.collection(NOTE).insert(1, { text: "备份后".repeat(300) });
  cpSync(folder, killed, { recursive: true });
  cpSync(backup, killed, { recursive: true });
  const restored = openData(killed);
  const texts = restored.collection(NOTE).list(1);
  expect(texts.map(({ text }) => text)).toEqual(["备份前"]);
  restored.close();
  for (const copy of [backup, killed]) rmSync(copy, { recursive: true });
});

test("no new records begin beside the mail or files of lost ones, whose owners' ids they would give again", () => {
  data.close();
  mkdirSync(join(folder, "uploads"));
  for (const left of ["mail.db", "uploads/1f"]) {
    writeFileSync(join(folder, left), "");
    expect(() => openData(folder)).toThrow(BadFolder);
    rmSync(join(folder, left));
  }
  // What may stand in a folder before its first start.
  writeFileSync(join(folder, "secret.key"), "key");
  data = openData(folder);
});

test("what the system refuses to open is told in its own words, with the place", () => {
  const refused = join(folder, "other");
  // Root may open all but a folder.
  mkdirSync(join(refused, "records.db"), { recursive: true });
  expect(() => openData(refused)).toThrow(
    expect.objectContaining({
      syscall: "open",
      message: expect.stringContaining(join(refused, "records.db")),
    }),
  );
});

test("a record given to another owner keeps its id and its place in the order of creation", () => {
  const notes = data.collection(NOTE);
  const given = notes.insert(1, { text: "给你" });
  const own = notes.insert(2, { text: "我的" });
  notes.give(1, given.id, 2);
  expect([notes.list(1), notes.list(2)]).toEqual([[], [given, own]]);
  data.close();

  data = openData(folder);
  expect(data.collection(NOTE).locate(given.id)).toEqual({ owner: 2, record: given });
});

test("a long text is refused once such texts fill the memory, but neither a short one nor writing on", () => {
  const long = { text: "长".repeat(100_000) };
  for (let index = 0; index < 5; index++) data.bulky(VERSION).append(1, 7, long);
  const [first, second] = [1, 2, 3].map(() => data.collection(NOTE).insert(1, long)) as [Note, Note, Note];
  data.close();

  // Nothing has read the notes yet.
  data = openData(folder);
  const [notes, tasks] = [data.collection(NOTE), data.collection(TASK)];
  notes.update(1, first.id, { text: `${long.text}${"写".repeat(40_000)}` });
  const short = tasks.insert(2, { text: "短".repeat(30_000) });
  expect(() => tasks.insert(2, long)).toThrow(Refusal);
  expect(() => data.transaction(() => tasks.update(2, short.id, long))).toThrow(Refusal);
  expect(tasks.list(2)).toEqual([short]);

  notes.remove(1, first.id);
  notes.update(1, second.id, { text: "短" });
  tasks.insert(2, long);
});
