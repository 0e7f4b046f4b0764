/*
 * Tests the year plan, book matching, catalogue search and the cover path through the backend's
 * own routes. Each test gets a fresh backend; those that need an outside service start a local
 * HTTP server and point the code at it, by an environment variable for the catalogue and by a
 * host-to-port map for covers. Both are shared by the whole process, so they are reset after each
 * test.
 */
import { once } from "node:events";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { portsOfTestHosts } from "../core/outbound";
import { startBackend } from "../testing";
import { connectedReader } from "./testing";

let server: ReturnType<typeof startBackend>;
let outside: Server | undefined;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => {
  vi.unstubAllEnvs();
  portsOfTestHosts.clear();
  // close() alone stops new connections but waits for the open ones, so these are ended first.
  outside?.closeAllConnections();
  outside?.close();
  // Cleared so that a later test which starts no server doesn't close this one again.
  outside = undefined;
  server.close();
});

async function serve(answer: RequestListener) {
  // Port 0 lets the system choose a free port. It is known only once the server listens, hence the
  // wait before address().
  outside = createServer(answer).listen(0, "127.0.0.1");
  await once(outside, "listening");
  return (outside.address() as AddressInfo).port;
}

test("the year plan needs no connection: records are kept by year, in order, and changed in part", async () => {
  const call = server.enter("linxiao");
  const add = async (title: string, more = {}) =>
    (await call("POST /reading/year-records", { year: 2025, title, ...more })).body;
  const march = await add("三月", { status: "finished", finished_on: "2025-03", rating: 4 });
  await add("五月", { status: "finished", finished_on: "2025-05" });
  await add("没有月份", { status: "finished", finished_on: "" });
  const planned = await add("想读");
  await add("去年", { year: 2024 });
  const titles = async () =>
    (await call("GET /reading/year-records?year=2025")).body.map(({ title }: { title: string }) => title);
  // Dated records come first with the latest month on top. The undated ones follow, the later
  // created before the earlier.
  expect(await titles()).toEqual(["五月", "三月", "想读", "没有月份"]);

  const changed = await call(`PUT /reading/year-records/${march.id}`, { status: "reading" });
  // Only the status was sent: title and rating survive, while the month goes because the record is
  // no longer finished. That also moves it among the undated records in the list below.
  expect(changed.body).toMatchObject({ title: "三月", rating: 4, status: "reading", finished_on: null });
  for (const wrong of [
    { title: " " },
    { rating: 6 },
    { finished_on: "2025-13" },
    { finished_on: "0003-02" },
    { year: 1999 },
  ]) {
    expect((await call(`PUT /reading/year-records/${march.id}`, wrong)).status).toBe(400);
  }
  // Another user's record answers 404, the same as one that doesn't exist.
  expect((await server.enter("chenyu")(`DELETE /reading/year-records/${planned.id}`)).status).toBe(404);
  await call(`DELETE /reading/year-records/${planned.id}`);
  expect(await titles()).toEqual(["五月", "没有月份", "三月"]);
  // Matching, unlike the plan itself, needs a connection, and this user has none.
  expect((await call("POST /reading/weread/match", { title: "三月" })).status).toBe(409);
});

test("a match is the one book that fits, on the shelf or else in the store", async () => {
  const call = await connectedReader(server);
  await call("POST /reading/sync");
  const match = async (title: string, author = "") =>
    (await call("POST /reading/weread/match", { title, author })).body;

  // Each row gives title, author, expected source, matched id and number of candidates. Title
  // brackets and the "[中]" before an author don't prevent a shelf match. A wrong author rules the
  // shelf book out. Two store books share the title 园丁的一年, so without an author there is no match;
  // with 孟夏 it is demo-14, though both are still listed.
  for (const [title, author, source, id, candidates] of [
    ["《山间的邮差》", "[中] 林晚舟", "shelf", "demo-1", 0],
    ["河流与城市", "", "shelf", "demo-7", 0],
    ["山间的邮差", "别人", "catalog", undefined, 1],
    ["园丁的一年", "", "catalog", undefined, 2],
    ["园丁的一年", "孟夏", "catalog", "demo-14", 2],
    ["绝版的钟表铺", "", "catalog", undefined, 1],
  ] as const) {
    const answer = await match(title, author);
    expect([answer.source, answer.match?.external_id, answer.candidates.length]).toEqual([
      source,
      id,
      candidates,
    ]);
  }

  const linked = (await call("POST /reading/weread/link", { external_id: "demo-14" })).body;
  // The linked book is the thirteenth here but stays out of the workspace, which shows the twelve
  // on the shelf.
  expect((await call("GET /reading/books?include_linked=1")).body).toHaveLength(13);
  expect((await call("GET /reading/workspace")).body.books).toHaveLength(12);
  const record = await call("POST /reading/year-records", { year: 2025, title: "园丁", book_id: linked.id });
  expect(record.body).toMatchObject({ weread_on_shelf: 0, weread_external_id: "demo-14" });

  await call.atDesk("add", { book: "demo-14" });
  await call("POST /reading/sync");
  const shelved = (await call("GET /reading/books?q=孟夏&status=all")).body;
  // Syncing after the book reaches the shelf reuses the linked row: the id is unchanged, so the
  // year record still points to it.
  expect(shelved).toMatchObject([{ id: linked.id, source_removed: false, local_status: "planned" }]);
});

test("the catalogue's answer is passed on, and its absence is no empty list", async () => {
  const docs = [
    { key: "/works/1", title: "瓦尔登湖", author_name: ["梭罗"], cover_i: 7, first_publish_year: 1854 },
  ];
  const port = await serve((request, response) => {
    // request.url holds only path and query, so URL needs some base to parse it; the host is not
    // used.
    const isKnown = new URL(request.url ?? "", "http://catalog").searchParams.get("q") === "瓦尔登";
    response.writeHead(isKnown ? 200 : 503).end(isKnown ? JSON.stringify({ docs }) : "{}");
  });
  vi.stubEnv("BOOK_CATALOG_URL", `http://127.0.0.1:${port}/search.json`);
  const call = server.enter("linxiao");
  expect((await call("GET /reading/catalog/search?q=瓦尔登")).body).toMatchObject([
    { title: "瓦尔登湖", author: "梭罗", published_date: "1854", cover: expect.stringContaining("/7-M.jpg") },
  ]);
  // The 503 from the catalogue must reach the client as an error, since an empty list would read
  // as "no such book".
  expect((await call("GET /reading/catalog/search?q=别的")).status).toBe(502);
});

test("the cover path gives small pictures of the known hosts to the signed-in, and nothing else", async () => {
  // latin1 writes one byte per character. UTF-8 would turn \x89 into two bytes and break the PNG
  // signature.
  const PNG = Buffer.from("\x89PNG\r\n\x1a\n....", "latin1");
  const moves: Record<string, string> = {
    "/moved": "/a.png",
    "/away": "https://other.example/a.png",
    "/loop": "/loop",
  };
  // "/huge" begins as a valid PNG and goes on with 2 MiB of zeros, so size is the only reason to
  // refuse it. A path missing here, such as "/page", answers SVG text labelled image/png.
  const bodies: Record<string, Buffer> = {
    "/a.png": PNG,
    "/huge": Buffer.concat([PNG, Buffer.alloc(2 ** 21)]),
  };
  const port = await serve(({ url = "" }, response) => {
    if (moves[url]) response.writeHead(302, { Location: moves[url] }).end();
    else response.writeHead(200, { "Content-Type": "image/png" }).end(bodies[url] ?? "<svg onload=alert(1)>");
  });
  // All three hosts lead to the local server, so a refusal comes from the cover code and not from
  // a host that can't be reached. The last one ends in "openlibrary.org" without a dot before it,
  // which a plain suffix test would let through.
  for (const host of ["covers.openlibrary.org", "other.example", "evilopenlibrary.org"]) {
    portsOfTestHosts.set(host, port);
  }
  const me = await server.enter("linxiao")("GET /auth/me");
  // The cover path has its own cookie, picked out here by its Path attribute.
  const cookie = me.headers.getSetCookie().find((each) => each.includes("Path=/api/reading/catalog/cover;"));
  const ask = (url: string, Cookie = cookie?.split(";")[0] ?? "") =>
    server.app.request(`/api/reading/catalog/cover?${new URLSearchParams({ url })}`, { headers: { Cookie } });

  const cover = await ask("https://covers.openlibrary.org/moved");
  expect([cover.headers.get("Content-Type"), Buffer.from(await cover.arrayBuffer())]).toEqual([
    "image/png",
    PNG,
  ]);
  expect((await ask("https://covers.openlibrary.org/a.png", "")).status).toBe(401);
  // 400 means the address is refused, including one reached by a redirect; 502 means an accepted
  // host gave an unusable answer.
  for (const [url, status] of [
    ["http://covers.openlibrary.org/a.png", 400],
    ["https://evilopenlibrary.org/a.png", 400],
    ["https://covers.openlibrary.org/away", 400],
    ["https://covers.openlibrary.org/loop", 502],
    ["https://covers.openlibrary.org/huge", 502],
    ["https://covers.openlibrary.org/page", 502],
  ] as const) {
    expect((await ask(url)).status, url).toBe(status);
  }
});
