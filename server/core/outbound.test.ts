import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { fetchPublic, fetchTrusted, isPublicAddress } from "./outbound";

test("only the public internet counts as public", () => {
  const inner = "10.1.2.3 172.16.0.1 192.168.0.1 169.254.169.254 100.64.0.1 0.0.0.0 ::1 :: fd00::1 fe80::1";
  const disguised = "::ffff:10.0.0.1 ::7f00:1 64:ff9b::7f00:1 2002:7f00:1::";
  expect(`${inner} ${disguised}`.split(" ").filter(isPublicAddress)).toEqual([]);
  expect(["172.32.0.1", "::ffff:8.8.8.8", "2606:4700::1"].every(isPublicAddress)).toBe(true);
});

test("no way of writing this machine's address reaches it, and no redirect is followed", async () => {
  let requests = 0;
  const server = createServer((_request, response) => {
    requests += 1;
    response.writeHead(302, { Location: "/elsewhere", Connection: "close" }).end();
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const at = (host: string) => new URL(`http://${host}:${(server.address() as AddressInfo).port}/`);

  for (const host of ["localhost", "127.0.0.1", "2130706433", "0x7f.1", "[::ffff:127.0.0.1]"])
    await expect(fetchPublic(at(host), {}), host).rejects.toThrow("内网");
  await expect(fetchPublic(new URL("file:///etc/passwd"), {})).rejects.toThrow("http");
  expect(requests).toBe(0);
  expect([(await fetchTrusted(at("127.0.0.1"), {})).status, requests]).toEqual([302, 1]);
  server.close();
});
