import { lookup } from "node:dns";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import { createServer as createTlsServer } from "node:https";
import net, { type AddressInfo, type LookupFunction, type TcpNetConnectOpts } from "node:net";
import tls from "node:tls";
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { fetchPublic, fetchTrusted, isPublicAddress } from "./outbound";

/** What the name server answers; it knows all other names as ever. */
const names = vi.hoisted(() => new Map<string, string[]>());
vi.mock("node:dns", async (original) => {
  const dns = await original<typeof import("node:dns")>();
  const lookup: LookupFunction = (name, options, answer) => {
    const found = names.get(name)?.map((address) => ({ address, family: address.includes(":") ? 6 : 4 }));
    if (options.order === "ipv4first") found?.sort((one, other) => one.family - other.family);
    if (found) answer(null, found);
    else dns.lookup(name, options, answer);
  };
  return { ...dns, lookup };
});

test("only the public internet counts as public", () => {
  const inner =
    "10.1.2.3 172.16.0.1 192.168.0.1 169.254.169.254 100.64.0.1 0.0.0.0 ::1 :: fd00::1 fe80::1 fe80::1%eth0.100";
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

describe("with every connection led to one site, as a proxy program does", () => {
  const pem = readFileSync(new URL("site.example.com.pem", import.meta.url));
  const plain = createServer((_request, response) => void response.end("http"));
  // In this version the client shows the server's ticket before anything is encrypted.
  const encrypted = createTlsServer({ key: pem, cert: pem, maxVersion: "TLSv1.2" }, ({ url }, response) => {
    response.write("https");
    if (url !== "/unfinished") response.end();
  });
  let dialled: string[];
  let isDistant: boolean;

  function lead(options: TcpNetConnectOpts, site: net.Server): TcpNetConnectOpts {
    const find = options.lookup ?? (lookup as LookupFunction);
    const leadHere: LookupFunction = (name, how, answer) =>
      find(name, how, (error, found) => {
        dialled = [found].flat().map((each) => (typeof each === "string" ? each : each.address));
        const here = { address: "127.0.0.1", family: 4 };
        answer(error, isDistant ? [here, { address: "::1", family: 6 }] : [here]);
        // Whatever is on its way arrives so much later.
        if (isDistant) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1300);
      });
    return { ...options, lookup: leadHere, port: (site.address() as AddressInfo).port };
  }

  beforeAll(async () => {
    for (const site of [plain, encrypted]) await once(site.listen(0, "127.0.0.1"), "listening");
    const [connect, connectTls] = [net.connect, tls.connect];
    vi.spyOn(net, "connect").mockImplementation(((options: TcpNetConnectOpts) =>
      connect(lead(options, plain))) as typeof connect);
    vi.spyOn(tls, "connect").mockImplementation(((options: TcpNetConnectOpts) =>
      connectTls({ ...lead(options, encrypted), ca: pem })) as typeof connectTls);
  });
  afterAll(() => {
    vi.restoreAllMocks();
    for (const site of [plain, encrypted]) site.close().closeAllConnections();
  });
  beforeEach(() => {
    [dialled, isDistant] = [[], false];
  });

  async function read(address: string) {
    const response = await fetchPublic(new URL(address), { headers: { Connection: "close" } });
    return `${await response.text()} ${dialled.join(" ")}`;
  }
  const SITE = "site.example.com";

  test.each([
    [SITE, "8.8.8.8 2606:4700::1", "http 8.8.8.8 2606:4700::1", "https 8.8.8.8 2606:4700::1"],
    [SITE, "0.0.0.0 192.168.0.1 8.8.8.8 64:ff9b::808:808", "http 8.8.8.8", "https 8.8.8.8"],
    [SITE, "198.18.0.7 fd00::7", "https 198.18.0.7", "https 198.18.0.7"],
    [SITE, "198.20.0.7", "http 198.20.0.7", "https 198.20.0.7"],
    [SITE, "fd00::7 192.168.0.1", "内网", "内网"],
    ["0xc6.0x12.7", "198.18.0.7", "内网", "内网"],
    ["router.example.com", "198.19.255.7", "not in the cert", "not in the cert"],
  ])("%s with the addresses %s", async (name, addresses, plainly, safely) => {
    names.set(name, addresses.split(" "));
    const outcome = (scheme: string) =>
      read(`${scheme}://${name}/`).catch(({ message, cause }) => cause?.message ?? message);
    expect(await outcome("http")).toContain(plainly);
    expect(await outcome("https")).toContain(safely);
  });

  test("a distant host has time to answer, also when its first packet was lost", async () => {
    names.set(SITE, ["8.8.8.8", "2606:4700::1"]);
    isDistant = true;
    expect(await read(`http://${SITE}/`)).toMatch(/^http /);
  });

  test("no connection shows what the server of an earlier one chose", async () => {
    const sessions: boolean[] = [];
    encrypted.on("secureConnection", (socket) => sessions.push(socket.isSessionReused()));
    names.set(SITE, ["8.8.8.8"]);
    const open = await fetchPublic(new URL(`https://${SITE}/unfinished`), {});
    await read(`https://${SITE}/`);
    await open.body?.cancel();
    expect(sessions).toEqual([false, false]);
  });

  test("of a name's addresses that of IPv4 is the first", async () => {
    names.set("localhost", ["::1", "127.0.0.1"]).set(SITE, ["2606:4700::1", "8.8.8.8"]);
    await fetchTrusted(new URL("http://localhost/"), {});
    expect(dialled).toEqual(["127.0.0.1", "::1"]);
    expect(await read(`http://${SITE}/`)).toBe("http 8.8.8.8 2606:4700::1");
  });
});
