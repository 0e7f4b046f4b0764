/*
 * Checks the protections that span the whole server: headers on answers, rights on the data
 * folder, tokens of deleted accounts and the limit on values in a request. Every test starts a
 * backend in a new temporary folder and mostly speaks to it over HTTP. Two of them go around the
 * routes, one to read file modes from the disk and one to call removeOwner in the middle of a
 * sign-in.
 */
import { chmodSync, mkdtempSync, readdirSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createApp } from "../app";
import { startBackend } from "../testing";
import { builtPages } from "./pages";
import { removeOwner } from "./rooms";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), "backend-"));
  // mkdtemp makes the folder with mode 700. Opening it first means that the test of the modes
  // passes only if the backend closes it again.
  chmodSync(folder, 0o755);
  server = startBackend(new Date(), folder);
});
afterEach(() => server.close());

async function uploadImage() {
  const headers = { Authorization: `Bearer ${server.enter("chenyu").token}` };
  const body = new FormData();
  // Begins like a GIF but carries a script, which a browser might run if it took the file for a
  // page.
  body.set("image", new File(["GIF89a<script>alert(1)</script>"], "a.gif"));
  const response = await server.app.request("/api/notes/upload", { method: "POST", headers, body });
  const { url } = (await response.json()) as { url: string };
  return { path: url.replace("/uploads", "/api/notes/images"), headers };
}

test("answers and refusals alike carry the policies", async () => {
  for (const path of ["/api/version", "/api/settings", "/nothing", "http://evil.example/"]) {
    expect(Object.fromEntries((await server.app.request(path)).headers), path).toMatchObject({
      "content-security-policy":
        "script-src 'self'; object-src 'none'; base-uri 'none'; frame-ancestors 'self'",
      "referrer-policy": "same-origin",
      "x-content-type-options": "nosniff",
    });
  }
});

test("a cache that ignores Cache-Control keeps no user's answers for another one", async () => {
  const { path, headers } = await uploadImage();
  // An app with pages of its own, so that a built file can be asked for beside the API.
  const app = createApp(server.backend, { pages: builtPages("public") });
  const varyOf = async (path: string) =>
    (await app.request(path, { headers: { ...headers, "Accept-Encoding": "gzip" } })).headers.get("Vary");
  // An answer with no-store gets the star, a private one has the two names appended to the Origin
  // that it already carries, and a public script varies by encoding alone.
  expect(await Promise.all(["/api/todos", path, "/startup-recovery.js"].map(varyOf))).toEqual([
    "*",
    "Origin, Authorization, Cookie",
    "Accept-Encoding",
  ]);
});

test("an upload may run no script, also when it comes from the browser's cache", async () => {
  const { path, headers } = await uploadImage();
  const first = await server.app.request(path, { headers });
  // A 304 has to repeat the policy, since a browser updates the headers of its stored copy from
  // it.
  const known = { ...headers, "If-None-Match": first.headers.get("ETag") ?? "" };
  const again = await server.app.request(path, { headers: known });
  expect([first.status, again.status]).toEqual([200, 304]);
  for (const response of [first, again]) {
    expect(response.headers.get("Content-Security-Policy")).toMatch(/^script-src 'none';.*; sandbox$/);
  }
});

test.skipIf(process.platform === "win32")(
  "the data folder and all in it are for its owner alone",
  async () => {
    await uploadImage();
    const { folder } = server.backend;
    // The empty name stands for the data folder itself.
    for (const name of ["", ...readdirSync(folder, { recursive: true, encoding: "utf8" })]) {
      const found = statSync(join(folder, name));
      expect((found.mode & 0o777).toString(8), name).toBe(found.isDirectory() ? "700" : "600");
    }
  },
);

test("a deleted account has no token, not even from a sign-in that was under way", async () => {
  const user = await server.signUp("chenyu");
  // Not awaited, so that the removal falls between finding the account and giving out a token.
  const signingIn = server.client()("POST /auth/login", { username: "chenyu", password: "password" });
  // By then the account was found, and its password is being hashed.
  await new Promise((resolve) => setImmediate(resolve));
  await removeOwner(server.backend, user.userId);
  expect([(await user("GET /todos")).status, (await signingIn).status]).toEqual([401, 401]);
});

test("no request brings more values than can be checked, and a long text is one value", async () => {
  const me = server.enter("chenyu");
  // A million characters full of commas, brackets and an escaped quote, which count as nothing
  // inside a string.
  const table = '1,2,"[{\\",'.repeat(100_000);
  const answers = [
    await me("POST /notes", { content: table }),
    await me("POST /todos/reorder", { items: Array.from({ length: 50_000 }, (_, id) => ({ id })) }),
    await me("POST /todos/reorder", { items: Array(200_000).fill("") }),
  ];
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 413]);
  expect(answers[0]?.body.content).toBe(table);
});
