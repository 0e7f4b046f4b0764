/*
 * Runs fetchPicture against a local HTTP server whose paths each play one kind of answer. The name
 * pictures.example.com is mapped to that server's port, so that the requests take the ordinary
 * outbound path.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { portsOfTestHosts } from "../../core/outbound";
import { demoPicture } from "../servers/demo-pictures";
import { fetchPicture } from "./fetchPicture";

const PICTURE = demoPicture("a");
const port = () => (site.address() as AddressInfo).port;
const site = createServer(({ url = "" }, response) => {
  const next = {
    "/moved": "/picture",
    "/circle": "/circle",
    "/inward": `http://127.0.0.1:${port()}/picture`,
  }[url];
  // The huge body begins as a real picture and is filled up to 11 MiB, so its size alone gets it
  // refused.
  const body = {
    "/picture": PICTURE,
    "/svg": "<svg onload=f()/>",
    "/huge": Buffer.concat([PICTURE], 11 * 2 ** 20),
  }[url];
  // A found picture is sent as text/html and the SVG as image/png, so trusting the header would
  // fail both tests. The stalling answer is begun and never ended.
  if (next) response.writeHead(302, { Location: next }).end();
  else if (body)
    response.writeHead(200, { "Content-Type": url === "/picture" ? "text/html" : "image/png" }).end(body);
  else if (url === "/stalling") response.write(PICTURE);
  else response.writeHead(401).end();
});

beforeAll(async () => {
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  portsOfTestHosts.set("pictures.example.com", port());
});
// The stalled answer would otherwise hold its connection open.
afterAll(() => site.close().closeAllConnections());

const load = (path: string, timeLimit?: number) =>
  fetchPicture(`https://pictures.example.com${path}`, new AbortController().signal, timeLimit);

test("a picture is followed to where it moved, and typed by its bytes", async () => {
  expect(await load("/moved")).toEqual({ bytes: PICTURE, type: "image/png" });
});

test.each([
  ["/inward", 400, "内网"],
  ["/circle", 502, "跳转过多"],
  ["/svg", 502, "不是可以显示的图片"],
  ["/huge", 502, "10 MB"],
  ["/guarded", 502, "401"],
  ["/stalling", 504, "超时"],
])("%s is refused with %d", async (path, status, words) => {
  const loading = load(path, status === 504 ? 50 : undefined);
  await expect(loading).rejects.toMatchObject({ status, message: expect.stringContaining(words) });
});
