/*
 * Checks removeOwner and startRooms against a real backend with two accounts, one that leaves and
 * one that stays. The tests build up records and files through the HTTP routes, then call the two
 * functions directly and look at what is left in answers, collections and the uploads folder. Each
 * test gets a fresh backend, so the counts of files start from nothing.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createNoteLinks } from "../cloud-notes/links";
import { createBelongings } from "../tasks/belongings";
import { createLists } from "../tasks/lists";
import { startBackend } from "../testing";
import { declaredKinds } from "./kinds";
import { type Room, removeOwner, startRooms } from "./rooms";

let server: ReturnType<typeof startBackend>;
type User = ReturnType<typeof server.enter>;
let leaving: User;
let staying: User;
beforeEach(() => {
  server = startBackend();
  staying = server.enter("linxia");
  leaving = server.enter("chenyu");
});
afterEach(() => server.close());

async function make(user: User, path: string, body?: object): Promise<number> {
  const answer = await user(`POST ${path}`, body);
  expect(answer.status, path).toBe(200);
  return answer.body.id;
}

/**
 * Goes to the app directly with the user's token, because the body is a multipart form.
 */
async function upload({ token }: User, path: string, field: string) {
  const body = new FormData();
  body.set(field, new File(["GIF89a"], "图.gif"));
  const headers = { Authorization: `Bearer ${token}` };
  expect((await server.app.request(`/api${path}`, { method: "POST", headers, body })).status).toBe(200);
}
const uploads = () => readdirSync(join(server.backend.folder, "uploads"));

test("a removed owner leaves no record, file, sign-in or share behind, and the others keep what is theirs", async () => {
  const { backend } = server;
  const keptList = await make(staying, "/todo-lists", { name: "留下" });
  await make(staying, `/todo-lists/${keptList}/members`, { account: "chenyu" });
  const kept = await make(leaving, "/todos", {
    title: "帮忙",
    list_id: keptList,
    assignee_id: leaving.userId,
  });
  await upload(leaving, `/todos/${kept}/attachments`, "file");
  // Taken before the leaving user uploads anything of its own, so exactly these files must remain.
  const keptFiles = uploads();

  // The second half is the reverse: the staying user holds a membership, a quick note and a note
  // link that point into what will be removed.
  const list = await make(leaving, "/todo-lists", { name: "带走" });
  await make(leaving, `/todo-lists/${list}/members`, { account: "linxia" });
  const todo = await make(leaving, "/todos", { title: "我的", list_id: list });
  await upload(leaving, `/todos/${todo}/attachments`, "file");
  await upload(leaving, "/notes/upload", "image");
  const note = await make(leaving, "/notes", { content: "初稿" });
  await leaving(`PUT /notes/${note}`, { content: "二稿" });
  await make(staying, `/todos/${todo}/quick-notes/${await make(staying, "/notes", { content: "旁注" })}`);
  const cloudNote = await make(staying, "/cloud-notes/linked-notes", { type: "todo", target_id: todo });

  await removeOwner(backend, leaving.userId);

  expect((await leaving("GET /todos")).status).toBe(401);
  // The account name is no longer found, so it cannot be invited again.
  expect((await staying(`POST /todo-lists/${keptList}/members`, { account: "chenyu" })).status).toBe(404);
  expect(uploads()).toEqual(keptFiles);
  expect((await staying("GET /todos")).body).toMatchObject([{ id: kept, assignee_id: null }]);
  expect((await staying(`GET /todo-lists/${keptList}/members`)).body).toMatchObject([{ name: "linxia" }]);
  expect(createLists(backend).memberships.list(staying.userId)).toEqual([]);
  expect(createBelongings(backend).quickNotes.list(staying.userId)).toEqual([]);
  expect(createNoteLinks(backend).ofNote(staying.userId, cloudNote)).toEqual([]);
  // Sweeps the declared kinds, so that a kind added later is checked here too.
  for (const { name } of declaredKinds()) {
    expect(backend.data.collection({ name, bulky: false }).list(leaving.userId), name).toEqual([]);
  }
});

test("a removal that a room fails in removes nothing", async () => {
  await upload(leaving, "/notes/upload", "image");
  const failing: Room = {
    removeOwner() {
      throw new Error("stop");
    },
  };
  // The failing room stands last: the others have already undone their ties when it throws, and
  // the transaction must bring all of that back. The file survives because wiping comes only after
  // the transaction.
  const backend = { ...server.backend, rooms: [...server.backend.rooms, failing] };
  await expect(removeOwner(backend, leaving.userId)).rejects.toThrow("stop");
  expect([(await leaving("GET /auth/me")).status, uploads().length]).toEqual([200, 1]);
});

test("stopping waits for the background work of every room, also when one fails", async () => {
  // Keeps the expected error out of the test output and counts it.
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  let running = false;
  const failing: Room = { start: () => () => Promise.reject(new Error("stuck")) };
  const slow: Room = {
    start() {
      running = true;
      return async () => {
        // Turns false one turn of the event loop later, so a stop that did not wait would still
        // find it true.
        running = await nextTurn(false);
      };
    },
  };
  // The room that fails comes first, and the empty one shows that a room may have no background
  // work.
  const stop = startRooms({ ...server.backend, rooms: [failing, {}, slow] });
  expect(running).toBe(true);
  await stop();
  expect([running, logged.mock.calls.length]).toEqual([false, 1]);
  logged.mockRestore();
});
