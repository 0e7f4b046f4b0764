import type { Todo, TodoActivity } from "common/tasks";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { createQuickNotes } from "../../notes/notes";
import { startBackend } from "../../testing";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
let todo: Todo;

beforeEach(async () => {
  server = startBackend(new Date(2025, 2, 3, 10));
  me = server.enter("alice");
  todo = (await me("POST /todos", { title: "写方案" })).body;
});
afterEach(() => server.close());

describe("files", () => {
  const send = (who: { token: string }, path: string, init: RequestInit = {}) =>
    server.app.request(`/api${path}`, { ...init, headers: { Authorization: `Bearer ${who.token}` } });
  const upload = (file: File) => {
    const body = new FormData();
    body.set("file", file);
    return send(me, `/todos/${todo.id}/attachments`, { method: "POST", body });
  };

  test("keep their Chinese names, stand newest first and come back as they were", async () => {
    const first = await (
      await upload(new File(["一"], "会议 纪要（终）.txt", { type: "text/plain" }))
    ).json();
    expect(first).toEqual({ id: expect.any(Number), original_name: "会议 纪要（终）.txt", size: 3 });
    const second = await (await upload(new File([], "空.zip"))).json();
    expect((await me(`GET /todos/${todo.id}/attachments`)).body).toEqual([second, first]);

    const download = await send(me, `/todo-attachments/${first.id}/download`);
    expect([await download.text(), download.headers.get("Content-Type")]).toEqual(["一", "text/plain"]);
    expect((await send(server.enter("bob"), `/todo-attachments/${first.id}/download`)).status).toBe(404);
    await me(`DELETE /todo-attachments/${first.id}`);
    expect((await me(`GET /todos/${todo.id}/attachments`)).body).toEqual([second]);
  });

  test("that are too large are refused with a reason", async () => {
    const answer = await upload(new File([new Uint8Array(51 * 2 ** 20)], "大.zip"));
    expect([answer.status, (await answer.json()).error]).toEqual([413, "文件不能超过 50 MB"]);
  });
});

describe("the log", () => {
  const actions = async () =>
    (await me(`GET /todos/${todo.id}/activity`)).body.map(({ action }: TodoActivity) => action);
  const change = (patch: object) => me(`PUT /todos/${todo.id}`, patch);

  test("joins the saves of one sitting into one entry", async () => {
    for (const title of ["写方案初", "写方案初稿"]) {
      await change({ title });
      server.passTime(60_000);
    }
    await change({ title: "写方案初稿" });
    expect(await actions()).toEqual(["updated", "created"]);
    server.passTime(3_600_000);
    await change({ description: "要点" });
    expect(await actions()).toEqual(["updated", "updated", "created"]);
  });

  test("names each thing that happened", async () => {
    const parent = (await me("POST /todos", { title: "季度" })).body.id;
    const steps: [object, string][] = [
      [{ completed: true }, "completed"],
      [{ completed: false }, "reopened"],
      [{ abandoned: true, completed: false }, "abandoned"],
      [{ parent_id: parent }, "nested"],
      [{ parent_id: null }, "promoted"],
      [{ assignee_id: me.userId }, "assigned"],
    ];
    for (const [patch] of steps) await change(patch);
    await me(`DELETE /todos/${todo.id}`);
    await me(`POST /todos/${todo.id}/restore`);
    expect((await actions()).reverse()).toEqual([
      "created",
      ...steps.map(([, action]) => action),
      "deleted",
      "restored",
    ]);
  });
});

describe("notes", () => {
  test("links to quick notes may be made and taken off again and again", async () => {
    const note = createQuickNotes(server.backend).create(me.userId, {
      content: "灵感 #方案",
      tags: ["方案"],
    });
    expect((await me("GET /notes")).body).toEqual([note]);
    const link = `/todos/${todo.id}/quick-notes`;
    for (const _ of [1, 2]) expect((await me(`POST ${link}/${note.id}`)).status).toBe(200);
    expect((await me(`GET ${link}`)).body).toEqual([note]);
    for (const _ of [1, 2]) expect((await me(`DELETE ${link}/${note.id}`)).status).toBe(200);
    expect((await me(`GET ${link}`)).body).toEqual([]);
    expect((await me(`POST ${link}/999999`)).status).toBe(404);
  });

  test("a task becomes a linked cloud note, which is then offered for other tasks", async () => {
    const body = { type: "todo", target_id: todo.id, title: "写方案", content: "# 要点", content_html: "" };
    const note = (await me("POST /cloud-notes/linked-notes", body)).body;
    expect(note).toMatchObject({ title: "写方案", content: "# 要点", notebook: "我的笔记", revision: 1 });
    const linked = `GET /cloud-notes/linked-notes?type=todo&target_id=${todo.id}`;
    expect((await me(linked)).body).toEqual([note]);
    const { id, title, content, notebook } = note;
    expect((await me("GET /cloud-notes/note-options?search=要点")).body).toEqual([
      { id, title, content, notebook },
    ]);

    const other = (await me("POST /todos", { title: "复盘" })).body;
    const links = (await me(`POST /cloud-notes/${id}/links`, { type: "todo", target_id: other.id })).body;
    expect(links.todos.map((each: Todo) => each.title)).toEqual(["写方案", "复盘"]);
    await me(`DELETE /cloud-notes/${id}/links/todo/${todo.id}`);
    expect((await me(linked)).body).toEqual([]);
  });
});

test("without an AI provider nothing is rewritten", async () => {
  const answer = await me("POST /ai/rewrite", { text: "原文", instruction: "整理" });
  expect(answer).toMatchObject({ status: 503, body: { error: expect.stringContaining("AI") } });
});
