/*
 * Sends requests through a bare Hono app whose not-found handler is builtPages, so each one
 * reaches that handler. The tests share one temporary folder and one handler, which remembers
 * files by path and modification time. Tests that need other content therefore write files under
 * names of their own, and the folder goes away after the last test.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { brotliCompressSync, brotliDecompressSync, gunzipSync } from "node:zlib";
import { Hono } from "hono";
import { afterAll, beforeAll, expect, test } from "vitest";
import { builtPages } from "./pages";

/**
 * 23 bytes a line, 4600 in all: well over the 1024 from which the handler compresses by itself.
 */
const script = "console.log('你好');\n".repeat(200);
const root = mkdtempSync(join(tmpdir(), "pages-"));
/**
 * Can be made before dist exists, since the handler touches the disk only when a request comes.
 */
const app = new Hono().notFound(builtPages(join(root, "dist")));

beforeAll(() => {
  mkdirSync(join(root, "dist/assets"), { recursive: true });
  // Lies one level above the served folder, where the paths with two dots would lead.
  writeFileSync(join(root, "secret.txt"), "secret");
  writeFileSync(join(root, "dist/index.html"), "<title>我的</title>");
  writeFileSync(join(root, "dist/icon.svg"), "<svg/>");
  writeFileSync(join(root, "dist/assets/index-a1.js"), script);
});
afterAll(() => rmSync(root, { recursive: true }));

test("the host page is always fresh, built files are kept for good, others are asked for again", async () => {
  for (const path of ["/", "/login", "/?_vc=1&admin-preview"]) {
    const page = await app.request(path);
    expect([page.headers.get("Cache-Control"), await page.text()]).toEqual([
      "no-store",
      "<title>我的</title>",
    ]);
  }
  const built = await app.request("/assets/index-a1.js");
  expect(built.headers.get("Cache-Control")).toBe("public, max-age=31536000, immutable");

  const icon = await app.request("/icon.svg");
  // The tag is made from the file's modification time, so it matches until the file is written
  // again and then brings the new body.
  const headers = { "If-None-Match": icon.headers.get("ETag") ?? "" };
  expect((await app.request("/icon.svg", { headers })).status).toBe(304);
  writeFileSync(join(root, "dist/icon.svg"), "<svg id='new'/>");
  expect(await (await app.request("/icon.svg", { headers })).text()).toBe("<svg id='new'/>");
});

test("scripts arrive in the encoding that the browser takes", async () => {
  const body = async (accepted: string) => {
    const response = await app.request("/assets/index-a1.js", { headers: { "Accept-Encoding": accepted } });
    return {
      encoding: response.headers.get("Content-Encoding"),
      bytes: Buffer.from(await response.arrayBuffer()),
    };
  };
  // The handler's own order decides: br wins although gzip stands first here.
  const brotli = await body("gzip, deflate, br, zstd");
  expect([brotli.encoding, brotliDecompressSync(brotli.bytes).toString()]).toEqual(["br", script]);
  const gzip = await body("gzip");
  expect([gzip.encoding, gunzipSync(gzip.bytes).toString()]).toEqual(["gzip", script]);
  expect(await body("")).toEqual({ encoding: null, bytes: Buffer.from(script) });
});

// The short script has 10 bytes and would go out plain, were there no packed copy beside it.
test.each([
  ["long", script],
  ["short", "export {};"],
])(
  "the packed copy that the build made of a %s script is sent as it is, to those who can unpack it",
  async (name, code) => {
    // The added comment makes these bytes differ from anything the handler could compress from the
    // script itself.
    const packed = brotliCompressSync(`${code}// from the build`);
    writeFileSync(join(root, `dist/assets/${name}-b2.js`), code);
    writeFileSync(join(root, `dist/assets/${name}-b2.js.br`), packed);
    const ask = (accepted: string) =>
      app.request(`/assets/${name}-b2.js`, { headers: { "Accept-Encoding": accepted } });
    expect(Buffer.from(await (await ask("br")).arrayBuffer())).toEqual(packed);
    expect(await (await ask("")).text()).toBe(code);
  },
);

test("a file that is still empty is missing until it is written", async () => {
  const file = join(root, "dist/assets/late-c3.js");
  const ask = () => app.request("/assets/late-c3.js");
  // An empty file is not remembered, so the next request reads the disk again.
  writeFileSync(file, "");
  expect((await ask()).status).toBe(404);
  writeFileSync(file, script);
  expect(await (await ask()).text()).toBe(script);
});

test("a missing file is missing: never the host page, never a file from outside", async () => {
  const paths = [
    "/assets/index-old.js",
    "/index.css",
    "/todos",
    "/assets",
    "/..%2fsecret.txt",
    "/%2e%2e/secret.txt",
  ];
  // A backslash and a zero byte are turned down after decoding, and a lone percent sign cannot be
  // decoded at all.
  for (const path of [...paths, "/..%5csecret.txt", "/%00", "/%"]) {
    expect([path, (await app.request(path)).status]).toEqual([path, 404]);
  }
  expect((await app.request("/", { method: "POST" })).status).toBe(404);
});
