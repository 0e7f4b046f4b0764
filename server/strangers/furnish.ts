/*
 * Fills one account through the app's own routes and procedures, so that the records are made the
 * way real calls make them. Most steps send the mark as title, name or content, and later steps
 * use the ids that earlier ones gave back, so the order matters. Each call is awaited before the
 * next one, and any HTTP answer that goes through `answerOf` must be 200 or the whole run stops.
 * Work that goes on in the background is waited for before its results are used.
 */
import type { KnowledgeCard } from "common/knowledge";
import { expect } from "vitest";
import { exportOf, memo, PIXEL } from "../../tests/support/flomo";
import { itemsOf, openThread } from "../agent/testing";
import { createKnowledgeUser } from "../knowledge/testing";
import { createLevers, movableClock } from "../levers";
import { DEMO_DOMAIN } from "../mail";
import { deskOf } from "../outside/testing";
import { currentCode } from "../outside/weread";
import { at, type User, type Webmail } from "../webmail/testing";

/**
 * Gives a user something of every kind, with the mark in its texts. `names` are what a call may name beside the
 * numbers of records, `own` a few of those numbers, and `secrets` what was entered and must never come back.
 */
export async function furnish(server: Webmail, user: User, mark: string) {
  const { main, rpc } = user;
  const { userId } = main;
  // These routes are asked directly and not through the app, so `pull` names the user in the body
  // where `call` sends a bearer token.
  const levers = createLevers(server.backend, movableClock()).routes;

  // The text is read before the status is checked, so that a failure shows the path together with
  // what the server said. It then has to be JSON, as an empty answer would throw in the parse.
  async function answerOf(path: string, sent: Response | Promise<Response>) {
    const response = await sent;
    const text = await response.text();
    expect(response.status, `${path}: ${text}`).toBe(200);
    return JSON.parse(text);
  }
  // A form goes out as it is, because the request itself must set the content type with the form's
  // boundary. Without a body nothing is serialised, which GET needs. `more` is spread last, so it
  // could also replace the token.
  function call(route: string, body?: object, more = {}) {
    const [method, path] = route.split(" ");
    const headers = { Authorization: `Bearer ${main.token}`, ...more };
    const sent = body instanceof FormData ? body : JSON.stringify(body);
    return answerOf(route, server.app.request(`/api${path}`, { method, headers, body: sent }));
  }
  // Gives undefined where the answer has no id, which does no harm as long as the caller ignores
  // the result.
  const add = async (path: string, body: object = {}) => (await call(`POST ${path}`, body)).id;
  const pull = (path: string, body: object) =>
    answerOf(path, levers.request(path, { method: "POST", body: JSON.stringify({ user: userId, ...body }) }));
  function upload(path: string, field: string, file: File) {
    const form = new FormData();
    form.set(field, file);
    form.set("preview", "false");
    return call(`POST ${path}`, form);
  }
  const desk = (service: string) => deskOf(server, userId, service);
  const textFile = new File([mark], `${mark}.txt`);
  const [titled, named] = [{ title: mark }, { name: mark }];
  // These two are named in paths, so an answer may repeat them.
  const [tag, setting] = [`tag${userId}`, `setting${userId}`];

  await call("PUT /settings", { [setting]: mark });
  await call("PUT /usage/settings", { enabled: true });
  await pull("/usage", { days: 1 });

  const note = await add("/notes", { content: `#${tag} ${mark}` });
  await call(`PUT /notes/${note}`, { content: `#${tag} ${mark} 二稿` });
  // The inner `add` runs first: a second note is made and then connected to `note`.
  await add(`/notes/${await add("/notes", { content: mark })}/connections`, { target_note_id: note });
  await call(`DELETE /notes/${await add("/notes", { content: mark })}`);
  // The mark follows the picture's bytes, so the stored file can be told apart by its content as
  // well.
  const image = await upload("/notes/upload", "image", new File([PIXEL, mark], "图.png"));
  const archive = await exportOf([memo("2024-01-02 03:04:05", `<p>${mark}</p>`)]);
  await upload("/notes/import/flomo", "archive", new File([new Uint8Array(archive)], "导出.zip"));

  const list_id = await add("/todo-lists", { ...named, folder_id: await add("/todo-list-folders", named) });
  const section_id = await add(`/todo-lists/${list_id}/sections`, named);
  // A third account, apart from the two residents. Lists are shared in both directions: the user
  // joins one of the friend's, and the friend joins one of the user's.
  const friend = (await server.enter(`friend${userId}`)).main;
  const shared = (await friend("POST /todo-lists", named)).body.id;
  await friend(`POST /todo-lists/${shared}/members`, { account: (await call("GET /auth/me")).user.username });
  await add(`/todo-lists/${list_id}/members`, { account: `friend${userId}` });
  const task = { ...titled, list_id, section_id, due_date: "2026-05-05" };
  // Every furnished user sends the very same key, so keys that were not kept apart by user would
  // clash here. It uses `call` because `add` takes no headers.
  const todo = (await call("POST /todos", task, { "Idempotency-Key": "the same for all" })).id;
  await call(`DELETE /todos/${await add("/todos", titled)}`);
  await add("/todo-tags", named);
  await add(`/todos/${todo}/quick-notes/${note}`);
  await upload(`/todos/${todo}/attachments`, "file", textFile);

  await add("/calendar-events", { ...titled, start_time: "2026-05-05T10:00:00Z" });
  await add("/anniversaries", { ...titled, date: "2026-05-04", reminder_days: 0 });
  // With `reminder_days` at 0 the reminder falls on the day itself, so the day checked is the
  // anniversary's own date, 2026-05-04.
  await add("/anniversaries/reminders/check", { today: "2026-05-04" });
  await add("/habits", named);

  await add("/cloud-notes/notebooks", {
    ...named,
    group_id: await add("/cloud-notes/notebook-groups", named),
  });
  const cloudNote = await add("/cloud-notes", { ...titled, content: mark, notebook: mark });
  await call(`PUT /cloud-notes/${cloudNote}`, { content: `${mark} 二稿` });
  await add(`/cloud-notes/${cloudNote}/links`, { type: "todo", target_id: todo });
  await add(`/cloud-notes/${cloudNote}/knowledge`);
  await upload(`/cloud-notes/${cloudNote}/attachments`, "file", textFile);
  await call(`DELETE /cloud-notes/${await add("/cloud-notes", titled)}`);

  // The helper enters a user through its server. Here `enter` hands back the account being
  // furnished, so all its records go to this user and not to a new one.
  const knowledge = createKnowledgeUser({ ...server, enter: () => main });
  const base = await knowledge.addBase(mark);
  await add(`/knowledge-bases/${base}/directories`, { path: mark });
  await add(`/knowledge-preparation/sources/${await knowledge.collect(mark, mark)}/extract`);
  const [card] = (await knowledge.workspace()).candidates;
  await knowledge.approve(await knowledge.check(card as KnowledgeCard, base));
  // This card is checked but not approved, so there is one of each: a card that has gone into the
  // base and one that still waits.
  await knowledge.check(await knowledge.cardFrom(`${mark} 之二`), base);
  // Needs the approval above, as reading the first page of a base without pages would throw.
  const page = (await call(`GET /knowledge-bases/${base}`)).pages[0].id;
  const { source } = await upload("/knowledge-preparation/upload", "file", textFile);
  await knowledge.workspace();
  // The argument is evaluated before the PUT is sent, so the revision is the one that the source
  // has at that moment.
  await call(`PUT /knowledge-preparation/sources/${source.id}`, {
    expected_revision: (await call(`GET /knowledge-preparation/sources/${source.id}`)).revision,
    draft_content: mark,
  });

  await add("/feishu/cli/setup/start");
  await desk("feishu")("confirm_app");
  await add("/feishu/cli/auth/start");
  await desk("feishu")("confirm_access");
  await add("/feishu/cli/auth/complete");
  await call("PUT /feishu/cli/modules", await call("GET /feishu/cli/modules"));
  await desk("feishu")("save_event", { ...titled, start: "2026-05-06T14:00" });
  for (const what of ["calendar", "tasks"]) await add(`/feishu/automation/${what}/sync`);
  const target = { target_space: "work", target_section: "项目" };
  const wechat = "/integrations/wechat-collector";
  // The command comes from a fresh binding code and is sent back as a message, which binds the
  // account. That has to come before the next message, which belongs to the bound user.
  await desk("wechat_collector")("send_todo", { text: (await call(`POST ${wechat}/binding-code`)).command });
  await desk("wechat_collector")("send_knowledge", { text: mark });
  await call(`PUT ${wechat}/preferences`, target);
  await add("/integrations/douyin-favorites/sync", { content: `${mark} https://v.douyin.com/a/`, ...target });
  await desk("douyin_favorites")("fail");

  await pull("/weread", {});
  const [book] = await call("GET /reading/books");
  await add("/reading/workspace/sync", { book_id: book.id });
  // The sync goes on after its POST has answered. The items are searched and tagged only once it
  // reports that it is completed.
  await expect.poll(async () => (await call("GET /reading/workspace/sync")).status).toBe("completed");
  for (const { id } of await call("GET /reading/items/search"))
    await call(`PUT /reading/items/${id}/tags`, { tags: [mark] });
  await add("/reading/year-records", { ...titled, year: 2026, book_id: book.id });

  // Holds the user's number, so that a leaked password also tells whose it is.
  const mailPassword = `mail-password-${userId}`;
  const host = { host: DEMO_DOMAIN, security: "tls", username: "" } as const;
  const mailbox = await rpc.connections.imap.create.mutate({
    ...named,
    email: at(`box${userId}`).address,
    password: mailPassword,
    imap: { ...host, port: 993 },
    smtp: { ...host, port: 465 },
  });
  await server.mail.mailboxes.settled(userId, Number(mailbox.id));
  await add("/mail/aggregate-rules", { ...named, match_type: "subject", match_value: mark });
  await add("/mail/rules", {
    ...named,
    condition_type: "subject_contains",
    condition_value: mark,
    action: "mark_important",
  });
  await call("PUT /mail/ai/config", { auto_classify: false });
  const attachments = [
    { filename: "a.txt", mimeType: "text/plain", content: Buffer.from(mark) },
    { filename: "a.gif", mimeType: "image/gif", content: PIXEL, contentId: "a" },
  ];
  // The rules above are in place before this mail arrives, and its subject fits both of them. The
  // picture's content id "a" is the name by which the tests ask for it.
  const { threadId } = await user.receive({ subject: mark, text: mark, attachments });
  const label = await rpc.labels.create.mutate(named);
  await rpc.mail.modifyLabels.mutate({ threadId: [threadId], addLabels: [label.id] });
  await rpc.notes.create.mutate({ threadId, content: mark });
  await rpc.drafts.create.mutate({
    threadId,
    subject: mark,
    attachments: [{ name: "a.txt", type: "text/plain", size: 1, lastModified: 0, base64: "YQ==" }],
    writer: { key: "tab", number: 1 },
  });
  await rpc.templates.create.mutate(named);
  await rpc.brain.updatePrompt.mutate({ promptType: "Chat", content: mark });
  // A mail of its own goes to the bin, so that the thread with the label, note and draft stays
  // where it is.
  const binned = await user.receive({ subject: `${mark} 之二` });
  await rpc.mail.bulkDelete.mutate({ ids: [binned.threadId] });

  const projectId = await add("/agent-workspace/projects", named);
  await add(`/agent-workspace/projects/${projectId}/resources`, { type: "todo", id: todo });
  const [connector] = await call("GET /harness/extensions");
  await call(`PUT /harness/extensions/${encodeURIComponent(connector.id)}`, { enabled: false });
  await pull("/followups", titled);
  const finished = await openThread(server, main);
  await finished.say(mark);
  const thread = await openThread(server, main, { projectId });
  const waiting = await thread.say(`添加待办 ${mark}`, { approvalMode: "ask" });
  const confirmations = itemsOf(waiting, "confirmation").map(({ confirmationId }) => confirmationId);
  // Without this check a run that asked nothing would go unnoticed, and no confirmation would be
  // among the names.
  expect(confirmations).toHaveLength(1);
  // Nothing is under way that would change what is stored by itself.
  await knowledge.workspace();
  await server.mail.mailboxes.settled(userId, Number(mailbox.id));

  // The tests put `names` wherever a call takes an id, use `own` to fill in the user's valid ids,
  // and search answers, files and the log for `secrets`.
  return {
    names: [friend.userId, tag, setting, image.url.split("/").at(-1) as string, label.id, ...confirmations],
    own: { note, todo, list: list_id, cloudNote, base, page, projectId, mailbox: mailbox.id },
    secrets: [mailPassword, currentCode(server.backend, userId)],
  };
}
