/*
 * Runs connecting, syncing and sending through the mail room end to end, first against a real IMAP
 * server with SMTP and token servers beside it, then against the demonstration provider. A test
 * starts a trial, changes `trial.remote.input` to set up its case, and only then calls
 * `trial.connect()`, which works from that input. Results are read back through `trial.mail`, the
 * raw store or the server itself. Restarts are played by `trial.kill()` and waiting by
 * `trial.passTime()` followed by a tick, so no test waits for real minutes or days.
 */
import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { DAY_MS } from "common/days";
import { ImapFlow } from "imapflow";
import type { SMTPServerOptions } from "smtp-server";
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { removeOwner } from "../core/rooms";
import { createSecrets } from "../core/secrets";
import { mailRoom } from ".";
import type { MailboxInput } from "./records";
import { MailFailure } from "./servers/mail-server";
import { ACCESS_TOKENS } from "./servers/sign-in";
import { demoProvider, skipsDovecot, useDovecot } from "./test-servers/providers";
import { PASSWORD } from "./test-servers/startDovecot";
import { startRelay } from "./test-servers/startRelay";
import { startSmtp } from "./test-servers/startSmtp";
import { MINUTE, OWNER, startTrial } from "./test-servers/startTrial";
import { connectDemo } from "./testing";

describe.skipIf(skipsDovecot)("a real server", () => {
  // Stands in for the issuer's check of a token: whatever follows "token-of-" is the address that
  // the token signs in. "2-token-of-a@b" gives 200 and "a@b"; "2-ended-a@b" has no such part, so
  // it gives 401 and an empty object.
  const tokens = createServer((request, response) => {
    const email = decodeURIComponent(request.url ?? "").split("token-of-")[1];
    response
      .writeHead(email ? 200 : 401, { "Content-Type": "application/json" })
      .end(JSON.stringify({ email }));
  });
  beforeAll(async () => void (await once(tokens.listen(0, "127.0.0.1"), "listening")));
  afterAll(() => void tokens.close());
  // The system picks the port when listening starts, so the URL has to be built in a callback:
  // before that, `address()` has no port to give.
  const { provider, servers } = useDovecot(() => ({
    tokenUrl: `http://127.0.0.1:${(tokens.address() as AddressInfo).port}/?token=`,
  }));

  // Puts back the value from before instead of dropping all stubs, because settings stubbed
  // elsewhere must outlast the test.
  function withSetting(name: string, value: string) {
    const before = process.env[name];
    vi.stubEnv(name, value);
    onTestFinished(() => void vi.stubEnv(name, before));
  }

  // Only the port changes. The host stays the one that the shared certificate is for, so a refusal
  // comes from the given options and not from the certificate.
  async function otherSmtp({ smtp }: MailboxInput, options: SMTPServerOptions) {
    const server = await startSmtp(servers.certificate, options);
    onTestFinished(server.stop);
    smtp.port = server.port;
  }
  // This server would accept a password in the clear, so it is our side that has to refuse when
  // STARTTLS gets a 500.
  const plainSmtp = (input: MailboxInput) =>
    otherSmtp(input, { disabledCommands: ["STARTTLS"], allowInsecureAuth: true });
  // Answers with the base64 form in which PLAIN carries name and password. The table expects "…"
  // in its place, and its pattern is anchored at both ends, so any remainder of the encoded
  // password would fail the test.
  const repeatingSmtp = (input: MailboxInput) =>
    otherSmtp(input, {
      onAuth({ username, password }, _session, answer) {
        const repeated = Buffer.from(`\0${username}\0${password}`).toString("base64");
        answer(new Error(`未知: PLAIN ${repeated}`));
      },
    });

  // Each row spoils one thing in an input that otherwise connects. The first pattern is for our
  // own message, which also tells reading (IMAP) from sending (SMTP); the second is for the
  // server's words, where `^$` demands that there are none.
  test.each<[string, (input: MailboxInput) => unknown, RegExp, RegExp]>([
    [
      "a wrong password",
      (input) => Object.assign(input, { secret: "wrong" }),
      /拒绝了登录.*授权码（.*IMAP/,
      /^NO \[AUTHENTICATIONFAILED\]/,
    ],
    ["a closed port", ({ imap }) => Object.assign(imap, { port: 1 }), /无法连接.*IMAP/, /ECONNREFUSED/],
    [
      "a closed port for sending",
      ({ smtp }) => Object.assign(smtp, { port: 1 }),
      /无法连接.*SMTP/,
      /ECONNREFUSED/,
    ],
    ["an unknown authority", () => withSetting("MAIL_CA_FILE", ""), /证书不受信任.*IMAP/, /self-signed/],
    [
      "another host's certificate",
      ({ imap }) => Object.assign(imap, { host: "127.0.0.1" }),
      /证书不受信任.*IMAP/,
      /127\.0\.0\.1 is not in/,
    ],
    [
      "the same for sending",
      ({ smtp }) => Object.assign(smtp, { host: "127.0.0.1" }),
      /证书不受信任.*SMTP/,
      /127\.0\.0\.1 is not in/,
    ],
    ["a server that will not encrypt", plainSmtp, /加密连接.*SMTP/, /^500 /],
    [
      "a server for sending that repeats the password",
      repeatingSmtp,
      /拒绝了登录.*授权码（.*SMTP/,
      /^535 未知: PLAIN …$/,
    ],
    [
      "an address that only the platform can read",
      ({ imap }) => Object.assign(imap, { host: "fe80::1%eth0.100" }),
      /内网地址/,
      /^$/,
    ],
    ["a private host that is not listed", () => withSetting("MAIL_PRIVATE_HOSTS", ""), /内网地址/, /^$/],
  ])("%s is refused in our words and the server's, and nothing is stored", async (_, spoil, text, words) => {
    const trial = await startTrial(provider);
    // Some rows start a server first, and its port must be in the input before connecting.
    await spoil(trial.remote.input);
    await expect(trial.connect()).rejects.toMatchObject({
      status: 400,
      message: expect.stringMatching(text),
      serverWords: expect.stringMatching(words),
    });
    expect(trial.mail.mailboxes.list(OWNER)).toEqual([]);
  });

  test("the password is sealed; once refused it is not tried again, and connecting anew keeps id and mail", async () => {
    const trial = await startTrial(provider);
    // The other tests here keep the provider's own port; this one also covers the upgrade from a
    // plain connection.
    Object.assign(trial.remote.input.imap, { port: servers.dovecot.ports.starttls, security: "starttls" });
    await trial.put("旧信");
    await trial.connect();
    const { mailbox, id } = trial.message("旧信");
    const { folder } = trial.backend;
    // Files beside the database, such as SQLite's write-ahead log, are searched too, since fresh
    // rows may be there alone.
    for (const name of readdirSync(folder).filter((name) => name.startsWith("mail.db")))
      expect(readFileSync(join(folder, name)).includes(PASSWORD)).toBe(false);

    // The new value is sealed properly, so it can be opened and it is the server that refuses it,
    // not the unsealing.
    trial.mail.store.run("UPDATE mailboxes SET secret = ?", createSecrets(trial.backend).seal("changed"));
    await trial.kill();
    // Spying on the prototype counts the sign-ins of every client made from here on; the
    // successful one above is left out.
    const signIns = vi.spyOn(ImapFlow.prototype, "connect");
    onTestFinished(() => signIns.mockRestore());
    await expect(trial.sync()).rejects.toMatchObject({ kind: "password" });
    await trial.kill();
    await expect(trial.sync()).rejects.toMatchObject({ kind: "password" });
    // Two syncs with a restart between them make one sign-in, so the refusal must be remembered in
    // the store and not just in memory.
    expect(signIns).toHaveBeenCalledTimes(1);
    expect(trial.mail.mailboxes.get(OWNER, mailbox).state).toBe("disconnected");
    // Starred while signed out: the change has to wait here and reach the server after the next
    // connect.
    trial.mail.messages.mark(OWNER, id, { starred: true });

    await trial.connect();
    expect(trial.mail.mailboxes.list(OWNER)).toMatchObject([
      { id: mailbox, state: "connected", syncError: null },
    ]);
    // The same id shows that the mail was kept and not fetched as new, and the flag on the server
    // shows that the waiting star was delivered.
    expect([trial.message("旧信").id, (await trial.heldAs("inbox", "旧信")).flags]).toEqual([
      id,
      ["\\Flagged"],
    ]);
  });

  test("XOAUTH2 on both servers, with a refresh token that is renewed, and not asked for again once it is withdrawn", async () => {
    const trial = await startTrial(provider);
    let [renewals, refusals, isWithdrawn] = [0, 0, false];
    const issuer = ACCESS_TOKENS.row({
      provider: "issuer",
      // A refresh token that does not start with "good" yields "stale", which the token server
      // answers with 401, so connecting fails as a wrong password would. A good one yields a
      // working token and a successor: "good-1", then "good-2" and so on.
      async accessToken(_backend, refreshToken) {
        // The count is part of the message, so a second request would show as "已撤回 2" wherever the
        // error is read.
        if (isWithdrawn) throw new MailFailure("withdrawn", `已撤回 ${++refusals}`);
        if (!refreshToken.startsWith("good")) return { accessToken: "stale" };
        return { accessToken: `token-of-${trial.me.address}`, refreshToken: `good-${++renewals}` };
      },
    });
    trial.backend.rooms = [{ rows: [issuer] }];
    Object.assign(trial.remote.input, { authMethod: "xoauth2", provider: "issuer", secret: "bad" });
    await expect(trial.connect()).rejects.toMatchObject({ kind: "password" });

    trial.remote.input.secret = "good";
    await trial.put("来信");
    await trial.connect();
    await trial.mail.send(OWNER, trial.mailbox, { to: [trial.friend], subject: "去信" });
    expect([trial.list("inbox"), trial.remote.sent().length]).toEqual([["来信"], 1]);
    // Each renewal hands out a new refresh token, and the stored secret must be the last one
    // given, not the "good" that was typed.
    const sealed = trial.mail.store.get<{ secret: string }>("SELECT secret FROM mailboxes")?.secret ?? "";
    expect(createSecrets(trial.backend).unseal(sealed)).toBe(`good-${renewals}`);

    isWithdrawn = true;
    trial.mail.start();
    const stored = () => trial.mail.mailboxes.get(OWNER, trial.mailbox);
    await expect.poll(() => stored().state).toBe("disconnected");
    // Neither a day's wait with a tick nor the restart below may ask the issuer again; both syncs
    // repeat the stored first answer.
    trial.passTime(DAY_MS);
    trial.mail.tick();
    await expect(trial.sync()).rejects.toThrow("已撤回 1");
    await trial.kill();
    await expect(trial.sync()).rejects.toThrow("已撤回 1");
    expect([stored().syncError, refusals]).toEqual(["已撤回 1", 1]);
  });

  describe("access tokens", () => {
    // Taken before any test puts a spy on the prototype, so a mock can still call the real method.
    const { connect } = ImapFlow.prototype;

    /** The server takes those from the `goodFrom`th on. */
    async function start() {
      const trial = await startTrial(provider);
      // `given` is the number of the token now in force. Tests change these fields in the middle
      // of a run to make the issuer or the server behave differently.
      const tokens = { given: 1, goodFrom: 1, isWithdrawn: false, isForgotten: false };
      const issuer = ACCESS_TOKENS.row({
        provider: "issuer",
        async accessToken(_backend, _refreshToken, refusedToken) {
          if (tokens.isWithdrawn) throw new MailFailure("withdrawn", "已撤回");
          // Only a refusal of the current token makes a new one. With `given` at 2, a refused
          // "2-…" leads to 3, while a late report about "1-…" just gets token 2. The dash keeps 1
          // from matching "12-…".
          if (refusedToken?.startsWith(`${tokens.given}-`)) tokens.given++;
          if (tokens.isForgotten) {
            // Whoever asks meanwhile gets another one.
            await new Promise(setImmediate);
            tokens.given++;
            tokens.isForgotten = false;
          }
          // An "ended" token lacks the marker that the token server looks for, so signing in with
          // it is refused.
          const kind = tokens.given < tokens.goodFrom ? "ended" : "token-of";
          return { accessToken: `${tokens.given}-${kind}-${trial.me.address}` };
        },
      });
      trial.backend.rooms = [{ rows: [issuer] }];
      Object.assign(trial.remote.input, { authMethod: "xoauth2", provider: "issuer", secret: "secret" });
      await trial.connect();
      // Set up after connecting, so the counts in the tests begin at zero.
      const signIns = vi.spyOn(ImapFlow.prototype, "connect");
      onTestFinished(() => signIns.mockRestore());
      const stored = () => trial.mail.mailboxes.get(OWNER, trial.mailbox);
      return { trial, tokens, signIns, stored };
    }

    test("a round begins a new session where the token was renewed, and nowhere else", async () => {
      const { trial, tokens, signIns } = await start();
      await trial.sync();
      expect(signIns).toHaveBeenCalledTimes(0);
      // The new token is as good as the old one; that it differs from the one the session began
      // with is enough for one new session. The second sync below stays in that session, so the
      // count is 1.
      tokens.given++;
      await trial.put("来信");
      await trial.sync();
      await trial.sync();
      expect([signIns.mock.calls.length, trial.list("inbox")]).toEqual([1, ["来信"]]);
    });

    test("a refused one is replaced at once, for reading, sending and testing", async () => {
      const { trial, tokens, signIns } = await start();
      // Token 2 is refused, reported as refused and replaced by 3, which works: two sign-ins
      // within one sync, and no error for the caller.
      Object.assign(tokens, { given: 2, goodFrom: 3 });
      await trial.sync();
      expect([signIns.mock.calls.length, tokens.given]).toEqual([2, 3]);
      tokens.goodFrom = 4;
      await trial.mail.send(OWNER, trial.mailbox, { to: [trial.friend], subject: "去信" });
      expect([trial.remote.sent().length, tokens.given]).toEqual([1, 4]);
      tokens.goodFrom = 5;
      await trial.mail.mailboxes.test(OWNER, trial.mailbox);
      expect(tokens.given).toBe(5);
      // The token is good but the name is not. A replacement would have raised `given` to 6; it
      // stays at 5, and the user is told which server refused.
      trial.remote.input.smtp.username = "another";
      await expect(trial.connect()).rejects.toThrow("或重新授权（发件服务器 SMTP）");
      expect(tokens.given).toBe(5);
    });

    test("both servers are signed in at side by side, by a token that is renewed once after a restart", async () => {
      const { trial, tokens, signIns } = await start();
      let onSending = () => {};
      // Resolves when the sending server sees a sign-in, which is what the reading side waits for
      // below.
      const sending = new Promise<void>((resolve) => {
        onSending = resolve;
      });
      await otherSmtp(trial.remote.input, {
        onAuth({ username }, _session, answer) {
          onSending();
          answer(null, { user: username });
        },
      });
      // The IMAP sign-in is held back until the SMTP one has begun. If they ran one after the
      // other, IMAP first, neither would go on and the test would time out. It is a `function`
      // because the real method needs the client as `this`.
      signIns.mockImplementationOnce(async function (this: ImapFlow) {
        await sending;
        return connect.call(this);
      });
      tokens.isForgotten = true;
      await trial.connect();
      // Both sign-ins need a token while the issuer has forgotten its own. Two separate requests
      // would each pass the check before either resets it, and `given` would be 3; one shared
      // request gives 2.
      expect(tokens.given).toBe(2);
    });

    // A failed round costs two sign-ins, one with the token at hand and one with its replacement.
    // The numbers are running totals: the first after the start, the others after 10, 60, 360 and
    // 1800 minutes. In the second row they grow until 360 minutes and then stand still at 8; in
    // the third the issuer itself refuses at 60, so no server is asked from then on.
    test.each([
      ["for an hour is read again", { goodFrom: 0 }, [2, 4], null],
      ["for days is tried three more times", {}, [2, 4, 6, 8, 8], expect.stringContaining("重新授权")],
      ["until the grant is withdrawn is left alone", { isWithdrawn: true }, [2, 4, 4, 4, 4], "已撤回"],
    ])("a server that refuses two at a time %s", async (_, afterAnHour, expected, told) => {
      const { trial, tokens, signIns, stored } = await start();
      tokens.goodFrom = 99;
      trial.mail.start();
      await expect.poll(() => stored().state).toBe("disconnected");
      const counts = [signIns.mock.calls.length];
      let minute = 0;
      for (const step of [10, 50, 300, 1440]) {
        minute += step;
        // What a row changes takes effect at the second step, after one retry has already failed.
        if (minute === 60) Object.assign(tokens, afterAnHour);
        trial.passTime(step * MINUTE);
        trial.mail.tick();
        await trial.sync().catch(() => {});
        // A round that succeeds is not counted, so the first row ends at two numbers.
        if (stored().state === "connected") break;
        counts.push(signIns.mock.calls.length);
      }
      expect([counts, stored().syncError]).toEqual([expected, told]);
    });
  });

  test("an owner who is removed while the servers are being proved gets no mailbox", async () => {
    const trial = await startTrial(provider);
    // The expectation is attached before the owner is removed, so the rejection already has a
    // handler when it comes. Connecting is under way and not awaited, which puts the removal in
    // its middle.
    const refused = expect(trial.connect()).rejects.toMatchObject({ status: 401 });
    await removeOwner(trial.backend, OWNER);
    await refused;
    expect(trial.mail.mailboxes.list(OWNER)).toEqual([]);
  });

  test("a line lost after the mail was handed over says that it may have arrived; one lost before does not", async () => {
    const trial = await startTrial(provider);
    const smtp = await startSmtp(servers.certificate, {
      // The mail is read to its end but never acknowledged, and then the line is cut: the sender
      // cannot know whether it was accepted. `resume()` is needed for the stream to reach its end.
      onData: (stream) => void stream.on("end", () => line.setCut(true)).resume(),
    });
    const line = await startRelay(smtp.port);
    onTestFinished(smtp.stop);
    onTestFinished(line.stop);
    trial.remote.input.smtp.port = line.port;
    await trial.connect();
    const send = () => trial.mail.send(OWNER, trial.mailbox, { to: [trial.friend], subject: "去信" });
    await expect(send()).rejects.toThrow(/可能已经收到/);
    // The line is still cut, so this attempt fails before any mail is handed over and may not
    // claim a possible arrival.
    await expect(send()).rejects.toThrow(/无法连接/);
  });

  test("removing a mailbox takes our copy, and nothing from its server", async () => {
    const trial = await startTrial(provider);
    await trial.put("留在服务器上");
    await trial.connect();
    trial.mail.mailboxes.remove(OWNER, trial.mailbox);
    expect([trial.list("inbox"), await trial.onServer()]).toEqual([[], { inbox: ["留在服务器上"] }]);
  });
});

test("blanks that were copied around a password are left out, and those inside it stay", async () => {
  const trial = await startTrial(demoProvider);
  // The leading blank and the final line break go, the inner blank stays: "abcd efgh".
  trial.remote.input.secret = " abcd efgh\n";
  await trial.connect();
  const sealed = trial.mail.store.get<{ secret: string }>("SELECT secret FROM mailboxes")?.secret ?? "";
  expect(createSecrets(trial.backend).unseal(sealed)).toBe("abcd efgh");
});

test("the demonstration mailbox refuses one password, and delivers to its owner's addresses alone", async () => {
  const trial = await startTrial(demoProvider);
  const { mailboxes, messages, send } = trial.mail;
  await expect(mailboxes.connect(OWNER, { ...trial.remote.input, secret: "wrong" })).rejects.toThrow(
    /拒绝了登录/,
  );
  await trial.connect();
  // The same name under two owners, so only the ownership can explain why one gets the mail and
  // the other does not.
  const friends = [
    await connectDemo(trial.backend, OWNER, "friend"),
    await connectDemo(trial.backend, 2, "friend"),
  ];
  await send(OWNER, trial.mailbox, {
    from: mailboxes.aliases(OWNER, trial.mailbox)[1],
    to: [trial.friend],
    subject: "你好",
  });

  for (const { owner, id, name } of friends) {
    // Without waiting for deliveries and syncs to end, a missing mail could simply be late.
    await mailboxes.settled(owner, id);
    const subjects = messages.list(owner, { mailbox: id, limit: 9 }).map(({ subject }) => subject);
    expect([name, subjects.includes("你好")]).toEqual(["演示邮箱（仅本机）", owner === OWNER]);
  }
});

// Half a day and twenty days lie on either side of the limit. The third row is as recent as the
// first and differs only in its way of signing in.
test.each([
  ["hours ago comes back", 0.5, "password", "connected"],
  ["weeks ago does not", 20, "password", "disconnected"],
  ["with its token does not", 0.5, "xoauth2", "disconnected"],
])("after an upgrade, a mailbox that was signed out %s", async (_, days, method, state) => {
  const trial = await startTrial(demoProvider);
  await trial.connect();
  const { store } = trial.mail;
  // Puts the store into the state of an older one before the restart: signed out at a chosen time,
  // with SQLite's `user_version` at 8, so that reopening has an upgrade to do.
  store.transaction(() => {
    const sql = "UPDATE mailboxes SET state = 'disconnected', synced_at = ?, auth_method = ?";
    store.run(sql, Date.now() - days * DAY_MS, method);
    store.run("PRAGMA user_version = 8");
  });
  await trial.kill();
  // The issuer would give a token, so the last row does not stay signed out for want of one.
  const accessToken = async () => ({ accessToken: "good" });
  trial.backend.rooms = [{ rows: [ACCESS_TOKENS.row({ provider: "custom", accessToken })] }];
  trial.mail.start();
  trial.passTime(11 * MINUTE);
  trial.mail.tick();
  await trial.sync().catch(() => {});
  expect(trial.mail.mailboxes.get(OWNER, trial.mailbox).state).toBe(state);
});

test("a failure is kept with the server's words over a restart, and logged when it changes, not at every retry", async () => {
  const log = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const trial = await startTrial(demoProvider);
  await trial.put("来信");
  await trial.connect();
  // Sets the trouble, turns the star over so that there is always a change to deliver, and syncs.
  // Gives whether an error is stored, the server's words, and the number of warnings so far.
  async function round(failure?: MailFailure["kind"], words?: string) {
    trial.mail.demo.troubles.set(OWNER, { failure, words });
    const { id, starred } = trial.message("来信");
    trial.mail.messages.mark(OWNER, id, { starred: !starred });
    await trial.sync().catch(() => {});
    const { syncError, serverWords } = trial.mail.mailboxes.get(OWNER, trial.mailbox);
    return [Boolean(syncError), serverWords, log.mock.calls.length];
  }

  expect(await round("unreachable", "NO busy (0.001 secs)")).toEqual([true, "NO busy (0.001 secs)", 1]);
  // Words that differ only in the timing count as the same failure: the first ones stay stored and
  // no second warning appears, even after the restart below.
  expect(await round("unreachable", "NO busy (0.002 secs)")).toEqual([true, "NO busy (0.001 secs)", 1]);
  await trial.kill();
  expect(await round("unreachable", "NO busy (0.003 secs)")).toEqual([true, "NO busy (0.001 secs)", 1]);
  expect(await round("unreachable", "BYE")).toEqual([true, "BYE", 2]);
  expect(await round("refused", "NO read-only")).toEqual([true, "NO read-only", 3]);
  expect(await round()).toEqual([false, "", 3]);
  // Success clears the stored error, yet the same failure coming back is not logged again; the
  // count stays at 3.
  expect(await round("refused", "NO read-only")).toEqual([true, "NO read-only", 3]);
  expect(log.mock.calls[1]).toEqual([expect.stringMatching(/^Mailbox \d+: 无法连接.* \(BYE\)$/)]);
});

test("a removed owner leaves nothing and takes nothing of others, also in the middle of a sync; a reset empties all", async () => {
  const trial = await startTrial(demoProvider);
  const { store, mailboxes, demo } = trial.mail;
  // The tables come from the schema itself, so one that is added later is checked without a change
  // here.
  const tables = store.all<{ name: string }>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite%'",
  );
  const sizes = () => tables.map(({ name }) => store.all(`SELECT 1 FROM ${name}`).length);
  await mailRoom.reset?.(trial.backend);
  await connectDemo(trial.backend, 2, "other");
  const before = sizes();

  const { id } = await connectDemo(trial.backend, OWNER, "demo");
  trial.mail.labels.create(OWNER, id, { name: "标签" });
  // A minute's delay keeps the sync open, and the turn of the event loop below lets it begin
  // before its owner is removed.
  demo.troubles.set(OWNER, { delay: 60_000 });
  const syncing = mailboxes.sync(OWNER, id).catch(() => "ended");
  await new Promise(setImmediate);
  await removeOwner(trial.backend, OWNER);
  // The sync must break off instead of waiting out its minute. Equal sizes show both that nothing
  // of the removed owner is left and that the other's rows are all there.
  expect([await syncing, sizes()]).toEqual(["ended", before]);

  await mailRoom.reset?.(trial.backend);
  expect(Math.max(...sizes())).toBe(0);
});
