/*
 * Tests how mail servers are found for an address and how a mailbox is authorised by OAuth.
 * Discovery runs on made-up name lookups. The OAuth tests send token requests to a local HTTP
 * server, which records each form in `asked` and replies with whatever `answer` holds. Time is a
 * plain number that a test moves forward, so expiry needs no waiting.
 */
import { createHash } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { Backend } from "../../core/backend";
import { portsOfTestHosts } from "../../core/outbound";
import type { Mailbox } from "../records";
import { discoverServers } from "./discoverServers";
import { mailOAuth } from "./oauth";

/**
 * All three settings are needed before a client counts as set up. The slash at the end of
 * PUBLIC_URL is cut off when the return address is built.
 */
function setUpMicrosoft() {
  vi.stubEnv("PUBLIC_URL", "https://home.example.com/");
  vi.stubEnv("MAIL_MICROSOFT_CLIENT_ID", "id");
  vi.stubEnv("MAIL_MICROSOFT_CLIENT_SECRET", "secret");
}
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

describe("discovery", () => {
  // The backup exchange comes first in the list but has the higher number, so taking the first
  // record instead of the lowest priority would find Gmail in each case.
  const names = (exchange: string, services: Record<string, string> = {}) => ({
    resolveMx: async () => [
      { exchange: "backup.google.com", priority: 20 },
      { exchange, priority: 5 },
    ],
    async resolveSrv(service: string) {
      // Cuts the service out of the query: "_imaps._tcp.corp.cn" gives "imaps". A service that is
      // not listed rejects, which discovery treats as no records.
      const name = services[service.slice(1, service.indexOf("."))];
      if (!name) throw new Error("ENODATA");
      return [{ name, port: 1000, priority: 0, weight: 0 }];
    },
    cancel() {},
  });

  // The near misses matter most: "mx.notqq.com" has no dot before "qq.com", and "in.evilcorp.cn"
  // is outside "corp.cn". In the last case the outgoing server is still used, but the source stays
  // "guess" because only one of the two was found.
  test.each([
    ["a@Foxmail.com", names(""), "preset imap.qq.com smtp.qq.com tls"],
    ["a@corp.cn", names("MXBIZ1.qq.com"), "mx imap.exmail.qq.com smtp.exmail.qq.com tls"],
    ["a@corp.cn", names("mx.notqq.com"), "guess imap.corp.cn smtp.corp.cn tls"],
    [
      "a@corp.cn",
      names("", { imaps: "in.corp.cn", submission: "corp.cn" }),
      "srv in.corp.cn corp.cn starttls",
    ],
    [
      "a@corp.cn",
      names("", { imaps: "in.evilcorp.cn", submissions: "out.corp.cn" }),
      "guess imap.corp.cn out.corp.cn tls",
    ],
  ])("%s, case %#", async (address, lookups, expected) => {
    const { source, imap, smtp } = await discoverServers(address, lookups);
    expect(`${source} ${imap.host} ${smtp.host} ${smtp.security}`).toBe(expected);
    expect([imap.username, smtp.username]).toEqual([address, address]);
  });

  test("a name server that stays silent ends in a guess within five seconds", async () => {
    vi.useFakeTimers();
    let cancel = () => {};
    // The promise runs this function at once, so `cancel` is already the rejecting one when it is
    // passed on below.
    const silence = new Promise<never>((_, reject) => {
      cancel = () => reject(new Error("ECANCELLED"));
    });
    const found = discoverServers("a@corp.cn", {
      resolveMx: () => silence,
      resolveSrv: () => silence,
      cancel,
    });
    // Discovery has set its timer by now, since it runs up to its first await when called. 5000 ms
    // is past its limit of 4500.
    vi.advanceTimersByTime(5000);
    expect((await found).source).toBe("guess");
  });

  test("a sign-in at the provider is offered only where it is set up", async () => {
    const offer = async () => {
      const { oauthProvider, requiresOAuth } = await discoverServers("a@hotmail.com");
      return { oauthProvider, requiresOAuth };
    };
    // toEqual ignores keys that are undefined, so this also proves that no provider is offered.
    expect(await offer()).toEqual({ requiresOAuth: true });
    setUpMicrosoft();
    expect(await offer()).toEqual({ oauthProvider: "microsoft" });
  });
});

describe("signing in at the provider", () => {
  let asked: Record<string, string>[];
  let answer: object;
  let time: number;
  let oauth: ReturnType<typeof mailOAuth>;
  const provider = createServer(async (request, response) => {
    asked.push(Object.fromEntries(new URLSearchParams(await text(request))));
    response.end(JSON.stringify(answer));
  });

  beforeAll(async () => {
    await new Promise<void>((resolve) => provider.listen(0, "127.0.0.1", resolve));
    // Sends requests for Microsoft's token host to the port the system chose for the local server.
    portsOfTestHosts.set("login.microsoftonline.com", (provider.address() as AddressInfo).port);
  });
  afterAll(() => void provider.close());
  beforeEach(() => {
    setUpMicrosoft();
    [asked, time, answer] = [
      [],
      0,
      { access_token: "access-1", refresh_token: "refresh-1", expires_in: 3600 },
    ];
    // The clock reads `time` at each call, so raising it ages consents and tokens.
    oauth = mailOAuth({ clock: { now: () => new Date(time) } } as Backend);
  });

  const begin = (address = "a@outlook.com") =>
    Object.fromEntries(new URL(oauth.begin("microsoft", "mine", address)).searchParams);
  // Only the middle part is read, so the other two can be any text.
  const idTokenOf = (claims: object) =>
    `head.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.signature`;

  test("a consent is good once, for the session that began it, and proves its challenge", async () => {
    const { state, code_challenge, redirect_uri } = begin();
    // The wrong session is turned away before the consent is deleted, which is why the right one
    // can still finish on the next line.
    await expect(oauth.finish("microsoft", "other", { state, code: "c" })).rejects.toThrow("不属于当前登录");
    expect(await oauth.finish("microsoft", "mine", { state, code: "c" })).toMatchObject({
      address: "a@outlook.com",
      authMethod: "xoauth2",
      secret: "refresh-1",
      imap: { host: "outlook.office365.com" },
    });
    await expect(oauth.finish("microsoft", "mine", { state, code: "c" })).rejects.toThrow("已过期");
    // One entry only: neither the refused attempt nor the repeated one reached the token address.
    expect(asked).toMatchObject([{ code: "c", redirect_uri }]);
    expect(
      createHash("sha256")
        .update(asked[0]?.code_verifier ?? "")
        .digest("base64url"),
    ).toBe(code_challenge);
  });

  test("without an address the provider asks for it, and tells who has signed in", async () => {
    const begun = () => begin("");
    expect(begun()).toMatchObject({ prompt: "select_account", scope: expect.stringContaining("openid") });
    // Begins anew for each call, because a state is used up by its first finish.
    const finish = () => oauth.finish("microsoft", "mine", { state: begun().state, code: "c" });
    await expect(finish()).rejects.toThrow("没有告知邮箱地址");
    answer = { ...answer, id_token: idTokenOf({ preferred_username: "b@outlook.com" }) };
    expect(await finish()).toMatchObject({ address: "b@outlook.com", imap: { username: "b@outlook.com" } });
  });

  // The last column is the name for sending. A telephone number is no address, so sending falls
  // back to the mailbox's own address.
  test.each([
    ["its address", { email: "a@outlook.com", preferred_username: "a@outlook.com" }, "a@outlook.com"],
    ["another address", { email: "x@corp.com", preferred_username: "name@corp.com" }, "name@corp.com"],
    ["a telephone number", { preferred_username: "+86 138 0000 0000" }, "a@outlook.com"],
    ["nothing that is told", {}, "a@outlook.com"],
  ])(
    "a mailbox whose owner signs in by %s is read by its address and sends by the name",
    async (_, claims, name) => {
      answer = { ...answer, id_token: idTokenOf(claims) };
      expect(await oauth.finish("microsoft", "mine", { state: begin().state, code: "c" })).toMatchObject({
        address: "a@outlook.com",
        imap: { username: "a@outlook.com" },
        smtp: { username: name },
      });
    },
  );

  test("a mailbox at another provider is overwritten only by whoever has typed its address", async () => {
    answer = { ...answer, id_token: idTokenOf({ email: "a@gmail.com" }) };
    const finish = (typed: string, host: string) => {
      // The capital letter checks that addresses are compared without regard to case.
      const known = { address: "A@gmail.com", imap: { host } } as Mailbox;
      return oauth.finish("microsoft", "mine", { state: begin(typed).state, code: "c" }, [known]);
    };
    await expect(finish("", "imap.gmail.com")).rejects.toThrow("a@gmail.com 已连接在别的服务商");
    // Either is enough: a typed address, or a known mailbox that is already on the same IMAP host.
    for (const [typed, host] of [
      ["a@gmail.com", "imap.gmail.com"],
      ["", "outlook.office365.com"],
    ] as const)
      expect(await finish(typed, host)).toMatchObject({ address: "a@gmail.com" });
  });

  test.each([
    [{}, "你没有同意授权，邮箱未连接"],
    [{ error: "access_denied" }, "你没有同意授权，邮箱未连接"],
    [{ error: "server_error" }, "邮箱服务商没有给出授权（server_error），邮箱未连接"],
  ])("a consent that was not given says why: %o", async (query, told) => {
    await expect(oauth.finish("microsoft", "mine", { state: begin().state, ...query })).rejects.toThrow(told);
    // No code came back, so no tokens were asked for.
    expect(asked).toEqual([]);
  });

  test("a late consent connects nothing, and none begins without the settings", async () => {
    const { state } = begin();
    // One minute more than the ten that a consent lives.
    time += 11 * 60_000;
    await expect(oauth.finish("microsoft", "mine", { state, code: "c" })).rejects.toThrow("已过期");
    expect(() => oauth.begin("google", "mine", "a@gmail.com")).toThrow("还没有配置");
    expect(asked).toEqual([]);
  });

  test("a token is kept until it is refused or nearly over; only a withdrawn grant counts as a refused sign-in", async () => {
    // The answer brings a new refresh token, and the access token is kept under that one. The next
    // call with "refresh-1" therefore needs no request.
    expect(await oauth.accessToken("microsoft", "refresh-0")).toEqual({
      accessToken: "access-1",
      refreshToken: "refresh-1",
    });
    await oauth.accessToken("microsoft", "refresh-1");
    // The refused token is not the one kept, so the kept one is given. Naming "access-1" below
    // forces a new request.
    await oauth.accessToken("microsoft", "refresh-1", "access-0");
    expect(asked).toHaveLength(1);
    await oauth.accessToken("microsoft", "refresh-1", "access-1");
    expect(asked).toHaveLength(2);
    // A token of 3600 seconds is dropped four minutes early, after 56, so at 59 each call has to
    // ask again.
    time += 59 * 60_000;
    for (const [error, kind] of [
      ["temporarily_unavailable", "unreachable"],
      ["invalid_grant", "withdrawn"],
    ]) {
      answer = { error, error_description: "Not taken: refresh-1" };
      // The refresh token is blanked out of the provider's words before they go into the error.
      const serverWords = `${error}: Not taken: …`;
      await expect(oauth.accessToken("microsoft", "refresh-1")).rejects.toMatchObject({ kind, serverWords });
    }
  });
});
