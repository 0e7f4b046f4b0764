/*
 * Fills a data folder with texts that are easy to recognise, deletes their account and searches
 * the raw bytes of the files, so that remains which no route would show count as well. furnish
 * writes through the routes, the assistant and mail; holdBack stops a request halfway;
 * filesHolding does the search. The tests cover a plain deletion, a wipe that fails and work still
 * under way.
 */
import { readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { eventsOf, openThread } from "../agent/testing";
import type { Bulky } from "../core/bulky";
import { defineBulkyKind } from "../core/kinds";
import { startRooms } from "../core/rooms";
import { connectDemo } from "../mail";
import { API } from "../webmail/paths";
import { startWebmail, type User, type Webmail } from "../webmail/testing";

/**
 * A kind for this test alone, which puts its text into the search index.
 */
const SEARCHED = defineBulkyKind<Bulky & { text: string }>("searched", { searchText: ({ text }) => text });

const SECRET = "绝密计划";
const ADDRESS = "hidden-address";
/** The search index writes each character as its number. */
const RARE = "𠮷";
/**
 * The character's number 134071 is "2vg7" in base 36. The fallback only satisfies the types: an
 * empty text would be found in every file.
 */
const TRACES = [SECRET, ADDRESS, RARE.codePointAt(0)?.toString(36) ?? ""];

/** The files of the data folder in whose bytes one of the texts stands. */
const filesHolding = ({ backend: { folder } }: Webmail, texts: string[]) =>
  readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((name) => {
    const path = join(folder, name);
    // The listing includes folders, and reading one as a file would throw.
    return statSync(path).isFile() && texts.some((text) => readFileSync(path).includes(text));
  });

/**
 * The GIF signature lets the same body pass as a picture, while the text stays readable in its
 * bytes.
 */
function uploadOf(field: string, name: string, text: string) {
  const body = new FormData();
  body.set(field, new File([`GIF89a ${text}`], name));
  return new Request("http://localhost", { method: "POST", body });
}

/** Sends a request whose sign-in is checked now, and whose body arrives once the result is called. */
async function holdBack(server: Webmail, { main }: User, path: string, whole: Request) {
  const bytes = new Uint8Array(await whole.arrayBuffer());
  let answer: Response | Promise<Response>;
  // Resolves with the stream's controller at the first pull. With a high-water mark of 0 the
  // stream does not pull by itself, so by then the server has begun to read the body.
  const sender = await new Promise<ReadableStreamDefaultController>((pull) => {
    answer = server.app.request(`/api${path}`, {
      method: whole.method,
      headers: { ...Object.fromEntries(whole.headers), Authorization: `Bearer ${main.token}` },
      body: new ReadableStream({ pull }, { highWaterMark: 0 }),
      duplex: "half",
    } as RequestInit);
  });
  return async () => {
    sender.enqueue(bytes);
    sender.close();
    return (await answer).status;
  };
}

const jsonOf = (body: object, method = "POST") =>
  new Request("http://localhost", { method, body: JSON.stringify(body) });

/** Something of every sort, with the text in it. */
async function furnish(server: Webmail, user: User, text: string) {
  const { main } = user;
  async function send(path: string, request: Request) {
    expect(await (await holdBack(server, user, path, request))(), path).toBe(200);
  }
  const todo = (await main("POST /todos", { title: text })).body.id;
  const note = (await main("POST /notes", { content: `#${text} 初稿` })).body.id;
  // The edit takes the text out of the current content, so what is kept of the first draft has to
  // be erased as well.
  await send(`/notes/${note}`, jsonOf({ content: "二稿" }, "PUT"));
  await send("/cloud-notes", jsonOf({ title: text, content: text.repeat(5000) }));
  await send("/habits", jsonOf({ name: text }));
  await send("/settings", jsonOf({ motto: text }, "PUT"));
  await send(`/todos/${todo}/attachments`, uploadOf("file", "附件.txt", text));
  await send("/notes/upload", uploadOf("image", "图.gif", text));
  await send("/knowledge-preparation/upload", uploadOf("file", "资料.txt", text));
  await (await openThread(server, main)).say(`添加待办 ${text}`);
  await user.connect();
  await user.receive({ subject: text, text });
}

test("no text of a deleted account is left in the bytes of the data folder, and others keep theirs", async () => {
  const server = startWebmail();
  // The order matters: the first to enter is the administrator.
  const [admin, user] = [await server.enter("linxia"), await server.enter("chenyu")];
  await furnish(server, admin, "留下的话");
  await furnish(server, user, SECRET);
  await user.main("PUT /auth/profile", { display_name: SECRET, email: `${ADDRESS}@example.com` });
  server.backend.data.bulky(SEARCHED).append(user.main.userId, 1, { text: RARE });
  // Each trace must be found beforehand, or finding none after the deletion would prove nothing.
  for (const trace of TRACES) expect(filesHolding(server, [trace]), trace).not.toEqual([]);

  expect((await admin.main(`DELETE /admin/users/${user.main.userId}`)).status).toBe(200);

  expect(filesHolding(server, TRACES)).toEqual([]);
  // The administrator's attachment, note picture and prepared file remain; the same three of the
  // deleted user are gone.
  expect(readdirSync(join(server.backend.folder, "uploads"))).toHaveLength(3);
  expect(await admin.subjects()).toEqual(["留下的话"]);
  expect((await admin.main("POST /todos", { title: "照常" })).status).toBe(200);
  // The one from furnish, the one added through the assistant and the one just posted.
  expect((await admin.main("GET /todos")).body).toHaveLength(3);
});

test("a wipe that failed is made up for at the next start", async () => {
  const server = startWebmail();
  const [admin, user] = [await server.enter("linxia"), await server.enter("chenyu")];
  await furnish(server, user, SECRET);
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  // Fails once; later calls reach the real wipe.
  const wipe = vi.spyOn(server.backend.data, "wipeRemoved").mockImplementationOnce(() => {
    throw new Error("disk full");
  });
  // The account is gone even so, and the failure does not reach the administrator's answer.
  expect((await admin.main(`DELETE /admin/users/${user.main.userId}`)).status).toBe(200);
  logged.mockRestore();
  expect(filesHolding(server, TRACES)).not.toEqual([]);

  // startRooms gives back the function that stops them, which is called right away.
  const startAndStop = () => startRooms(server.backend)();
  await startAndStop();
  expect(filesHolding(server, TRACES)).toEqual([]);
  await startAndStop();
  // The failed call and the one at the first start. The second start finds nothing left to do and
  // does not wipe again.
  expect(wipe).toHaveBeenCalledTimes(2);
});

test("what was under way when the account was deleted ends, and writes nothing", async () => {
  const server = startWebmail();
  const [admin, user] = [await server.enter("linxia"), await server.enter("chenyu")];
  const { userId } = user.main;
  const [run] = (await (await openThread(server, user.main)).send(`演示慢速回答 ${SECRET}`)).body.runs;
  const runEvents = eventsOf(server, user.main, run.id);
  // Waits for one event, so the run has surely begun before the account goes.
  await runEvents.next();
  const mailEvents = await user.request(`${API}/events`);
  const requests = [
    await holdBack(server, user, "/todos", jsonOf({ title: SECRET })),
    await holdBack(server, user, "/settings", jsonOf({ motto: SECRET }, "PUT")),
    await holdBack(server, user, "/notes/upload", uploadOf("image", "图.gif", SECRET)),
  ];
  // The catch is attached now, since the refusal may come while the deletion is still awaited.
  const connecting = connectDemo(server.backend, userId, ADDRESS).catch(() => "refused");

  await admin.main(`DELETE /admin/users/${userId}`);

  // Their sign-in was checked before the deletion, yet they must be refused when the body arrives.
  expect(await Promise.all(requests.map((finish) => finish()))).toEqual([401, 401, 401]);
  expect(await connecting).toBe("refused");
  // Gets past the loop only if the stream ends, and the run must not have completed.
  for await (const { type } of runEvents) expect(type).not.toBe("run.completed");
  // Resolves only once the server has closed the event stream.
  await mailEvents.text();
  expect((await user.post("/trpc/connections.list", {})).status).toBe(401);
  // Searched last, when all the interrupted work has ended and could have written something.
  expect(filesHolding(server, TRACES)).toEqual([]);
});
