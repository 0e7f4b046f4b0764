/*
 * Writes data folders in the shape that older, newer or restored installations leave behind, then
 * opens them through the same code as a real start. Small SQLite files are filled by hand,
 * `openData` or `startBackend` takes them over, and the outcome is read through the API or as a
 * thrown error. The order of closing and reopening matters, since each new start on the same
 * folder stands for a restart of the server.
 */
import { cpSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "libsql";
import { expect, test } from "vitest";
import { mailEngine, mailRoom } from "../mail";
import { connectDemo } from "../mail/testing";
import { EMPTY_TODO } from "../tasks/records";
import { startBackend } from "../testing";
import { openData } from "./data";
import { BadFolder, FolderTooNew } from "./databases";
import { createSessions } from "./sessions";

/**
 * A new SQLite file has `user_version` 0, so with this schema it holds the table of the first
 * migration without its number. That migration passes over it by `IF NOT EXISTS`, and the later
 * ones do the work.
 */
const UNNUMBERED_SCHEMA = `
  CREATE TABLE records (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    owner INTEGER NOT NULL,
    revision INTEGER NOT NULL,
    body TEXT NOT NULL
  );
  CREATE INDEX records_by_kind ON records (kind, owner);`;

/**
 * The ids are given by the caller, so that bodies can name other rows, as `note_id: 2` does. Each
 * row starts at revision 1.
 */
function writeFolder(schema: string, rows: [id: number, kind: string, owner: number, body: object][] = []) {
  const folder = mkdtempSync(join(tmpdir(), "migrations-"));
  const database = new Database(join(folder, "records.db"));
  database.exec(schema);
  for (const [id, kind, owner, body] of rows) {
    database.prepare("INSERT INTO records VALUES (?, ?, ?, 1, ?)").run(id, kind, owner, JSON.stringify(body));
  }
  database.close();
  return folder;
}

test("a folder from before the numbering keeps its versions, activity and keys, also at its second start", async () => {
  const times = { created_at: "2026-03-10 09:00:00", updated_at: "2026-03-10 09:00:00" };
  // Half an emoji and a null character have to come through the database's own JSON functions.
  const content = '引号 " 和 \ud83d \u0000 😀';
  // Note and to-do share the key "123", which only the scope of the migrated keys tells apart.
  // Versions 3 and 5 become sequence 1 and 2 under note 2, while version 4 is numbered by itself
  // under note 99.
  const folder = writeFolder(UNNUMBERED_SCHEMA, [
    [1, "account", 0, { username: "chenyu", display_name: "", role: "user" }],
    [2, "quick_note", 1, { creation_key: "123", content, tags: [], ...times }],
    [3, "quick_note_version", 1, { note_id: 2, content, tags: [], ...times }],
    [4, "quick_note_version", 1, { note_id: 99, content: "别的", tags: [], ...times }],
    [5, "quick_note_version", 1, { note_id: 2, content: "二稿", tags: [], ...times }],
    [6, "todo", 1, { ...EMPTY_TODO, title: "买菜", ...times }],
    [7, "todo_activity", 1, { todo_id: 6, action: "created", actor_id: 1, details: null, ...times }],
    [8, "todo-creation", 1, { key: "123", todo_id: 6 }],
  ]);
  // This first opening migrates; the backend below then finds the folder already numbered.
  openData(folder).close();

  const server = startBackend(new Date(2026, 2, 10, 9, 30), folder);
  const token = createSessions(server.backend).open(1, true);
  const me = server.client(token);
  const again = async (path: string, body: object) => {
    const headers = { Authorization: `Bearer ${token}`, "Idempotency-Key": "123" };
    return (await server.app.request(path, { method: "POST", headers, body: JSON.stringify(body) })).json();
  };
  expect(await again("/api/notes", { content })).toEqual({
    id: 2,
    revision: 1,
    content,
    tags: [],
    ...times,
  });
  // The other title shows that the key finds to-do 6 again and nothing new is made.
  expect(await again("/api/todos", { title: "重发" })).toMatchObject({ id: 6, title: "买菜" });
  expect((await me("GET /todos/6/activity")).body).toMatchObject([{ id: 7, action: "created" }]);
  await me("PUT /notes/2", { content: "新的" });
  // The text replaced by the PUT comes first, then the migrated versions, newest first. Version 4
  // must not appear.
  expect((await me("GET /notes/2/history")).body).toMatchObject([
    { content },
    { id: 5, content: "二稿" },
    { id: 3, content },
  ]);
  server.close();
});

test("a folder that a newer version has written is refused, also where only the mail is newer", async () => {
  const folder = writeFolder(`${UNNUMBERED_SCHEMA} PRAGMA user_version = 1000;`);
  expect(() => openData(folder)).toThrow(FolderTooNew);
  rmSync(folder, { recursive: true });

  // Here records.db keeps its proper number, so only mail.db can cause the refusal.
  const server = startBackend();
  const file = join(server.backend.folder, "mail.db");
  const newer = new Database(file);
  newer.exec("PRAGMA user_version = 1000");
  newer.close();
  expect(() => mailRoom.start?.(server.backend)).toThrow(FolderTooNew);
  server.close();
});

test("a backup from before somebody's account, copied over the used folder, is refused beside their mail", async () => {
  const folder = mkdtempSync(join(tmpdir(), "used-"));
  const backup = `${folder}-backup`;
  const start = () => startBackend(new Date(), folder);
  const before = start();
  before.enter("chenyu");
  before.backend.data.close();
  cpSync(folder, backup, { recursive: true });

  const { backend, enter } = start();
  await connectDemo(backend, enter("wangfang").userId);
  await mailEngine(backend).close();
  backend.data.close();
  const again = start();
  // Starts and stops the mail once while accounts and mail still match.
  await mailRoom.start?.(again.backend)();
  again.backend.data.close();

  // Files that only the used folder has survive this copy.
  cpSync(backup, folder, { recursive: true });
  const restored = start();
  expect(() => mailRoom.start?.(restored.backend)).toThrow(BadFolder);
  restored.close();
  rmSync(backup, { recursive: true });
});
