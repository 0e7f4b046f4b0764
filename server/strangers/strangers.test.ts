import { once } from "node:events";
import { readdirSync, readFileSync, statSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { format } from "node:util";
import { expect, onTestFinished, test, vi } from "vitest";
import { createAccounts } from "../accounts";
import { hashPassword } from "../accounts/passwords";
import { EVERYONE } from "../core/data";
import { portsOfTestHosts } from "../core/outbound";
import { runnerOf } from "../knowledge/organizing/runnerOf";
import { API } from "../webmail/paths";
import { at, startWebmail, type User } from "../webmail/testing";
import { type Answer, type Call, callsOf, type Input, send } from "./calls";
import { furnish } from "./furnish";
import { type Field, withValue } from "./inputs";
import { holdingsOf, recordOf, recordsOf, separateMailIds } from "./stored";
import {
  type Ask,
  type Id,
  idsFor,
  isId,
  isLacking,
  MISSING,
  nameOf,
  study,
  type Variant,
  withId,
  withOwnId,
  withParams,
} from "./study";

/** Who may call without a sign-in. Every other call, a new one too, must answer 401. */
const OPEN = [
  /^POST \/(auth\/(register|login|logout)|admin\/login|client-errors)$/,
  /^GET \/(version|android\/\w+|download\/:name|mailto-handler)$/,
  /^GET \/ferrow\/api\/(launch|session|mailto)$/,
  // By a signed ticket of its own.
  / \/desk\/:service$/,
];

/** Of these nobody has any once furnished. */
const NOT_FURNISHED = [
  ...["account", "leftovers", "ai_profile", "official_skill", "client_error", "audit"], // No single user's.
  "wechat_binding_code", // Used up by the binding.
  "mail-automatic-reply", // Has no id that a call could name.
  "mail.rereads", // Filled by an update alone, and emptied by the next sync.
];

const TARGET = { target_space: "work", target_section: "项目" };
const PERIOD = { days: 7, time_zone: "UTC" };

/** What no schema tells: values that a rule wants, and all but one of the ids that a call needs. */
const hintsFor = ({ own }: Resident): Record<string, Input> => ({
  "POST /notes/:id/connections": { params: { id: own.note } },
  "POST /todos/:id/quick-notes/:noteId": { params: { id: own.todo } },
  "DELETE /todos/:id/quick-notes/:noteId": { params: { id: own.todo } },
  "DELETE /todo-lists/:id/members/:memberId": { params: { id: own.list } },
  "POST /knowledge-preparation/candidates/:id/prepare": {
    body: { target_base_id: own.base, mode: "update", page_id: own.page },
  },
  "POST /knowledge-bases/pages/:id/citations/:source/verify": { params: { id: own.page } },
  "PUT /knowledge-bases/:id/directories/order": { params: { id: own.base } },
  "GET /cloud-notes/linked-notes": { query: { type: "todo", target_id: MISSING } },
  "POST /cloud-notes/:id/links": { params: { id: own.cloudNote } },
  "DELETE /cloud-notes/:id/links/:type/:target_id": { params: { id: own.cloudNote } },
  "PUT /integrations/wechat-collector/preferences": { body: TARGET },
  "POST /integrations/douyin-favorites/sync": { body: { ...TARGET, content: "https://v.douyin.com/b/" } },
  "POST /reading/workspace/official/:kind": { body: { book_id: MISSING } },
  "GET /reading/year-records": { query: { year: 2026 } },
  "GET /reading/weread/search": { query: { q: "书" } },
  "GET /reading/catalog/search": { query: { q: "书" } },
  "POST /harness/official-skills": { body: { version: "1.0.0" } },
  "POST /mail/emails/send": { body: { to: at("ann").address } },
  "POST /agent-workspace/projects/:id/resources": { params: { id: own.projectId } },
  "DELETE /agent-workspace/projects/:project/resources/:type/:id": { params: { project: own.projectId } },
  "GET /agent-workspace/project-resources": { query: { type: "todo" } },
  "GET /usage/insights": { query: PERIOD },
  "GET /usage/admin/insights": { query: PERIOD },
  "GET /ferrow/api/files/:message/:index": { params: { index: 0 } },
  "GET /ferrow/api/pictures/:message/:name": { params: { name: "a" } },
  "mail.send": {
    body: {
      to: [{ email: at("ann").address }],
      replyToMessageId: `${MISSING}`,
      forwardAttachments: [{ filename: "a.txt", size: 12 }],
    },
  },
  "labels.update": { body: { name: "另一个名字" } },
  "ai.applyChange": {
    body: { connectionId: own.mailbox, tool: "bulkDelete", input: { threadIds: [`${MISSING}`] } },
  },
});

const SENSELESS = [
  null,
  [[7]],
  { a: {} },
  " ",
  -1,
  1e308,
  2 ** 53 - 1,
  "__proto__",
  "../\0'\"%_(",
  "长".repeat(3000),
];

vi.mock("../core/http", async (original) => {
  const http = await original<typeof import("../core/http")>();
  const { heard } = await import("./heard");
  const readBody: typeof http.readBody = (context, schema, limit) => {
    heard.schema = schema;
    return http.readBody(context, schema, limit);
  };
  return { ...http, readBody };
});
// No outside service is there.
vi.mock("node:dns", () => ({
  lookup: (...given: unknown[]) =>
    (given.at(-1) as (error: Error) => void)(Object.assign(new Error("No such host"), { code: "ENOTFOUND" })),
}));
vi.mock("node:dns/promises", () => ({
  Resolver: class {
    resolveMx = async () => [];
    resolveSrv = async () => [];
    cancel() {}
  },
}));

// Tens of thousands of refusals: their stacks would take much of the time.
Error.stackTraceLimit = 1;

const PASSWORD = "a password of the first";
const passwordHash = hashPassword(PASSWORD);

/** Gives the secrets that it has entered. */
async function enterSecrets(server: ReturnType<typeof startWebmail>, user: User) {
  const [api_key, access_token, refresh_token, client] = ["provider", "access", "refresh", "client"].map(
    (name) => `secret-of-${name}`,
  );
  const password = await passwordHash;
  createAccounts(server.backend).update(user.main.userId, { password });
  const { token } = (await server.client()("POST /auth/login", { username: "first", password: PASSWORD }))
    .body;
  const profile = { api_base: "https://models.example.com/v1", name: "模型", model: "model", api_key };
  expect((await user.main("POST /admin/ai-profiles", profile)).status).toBe(200);

  vi.stubEnv("PUBLIC_URL", "https://work.example.com");
  vi.stubEnv("MAIL_MICROSOFT_CLIENT_ID", "id");
  vi.stubEnv("MAIL_MICROSOFT_CLIENT_SECRET", client);
  let grant: object = { access_token, refresh_token };
  const tokens = createServer((_, answer) => answer.end(JSON.stringify(grant)));
  await once(tokens.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void (tokens.close() && vi.unstubAllEnvs()));
  portsOfTestHosts.set("login.microsoftonline.com", (tokens.address() as AddressInfo).port);
  const oauth = `${API}/imap-oauth/microsoft`;
  const consent = await (await user.request(`${oauth}/start?email=${at("granted").address}`)).text();
  const granted = await user.request(`${oauth}/callback?code=1&${/state=[\w-]+/.exec(consent)}`);
  expect(granted.status).toBe(302);
  const { mailboxes } = server.mail;
  for (const { id } of mailboxes.list(user.main.userId)) await mailboxes.settled(user.main.userId, id);
  // From now on this mailbox fails, and its provider repeats what it was sent.
  grant = { error: "invalid_grant", error_description: `Withdrawn: ${refresh_token}, ${client}` };
  const failing = mailboxes.list(user.main.userId).at(-1)?.id ?? 0;
  await mailboxes.sync(user.main.userId, failing).catch(() => {});
  expect(mailboxes.get(user.main.userId, failing).serverWords).toMatch(/^invalid_grant: Withdrawn/);
  return [PASSWORD, token, api_key, access_token, refresh_token, client] as string[];
}

/** Two users who have something of every kind. The first is the administrator. */
async function startHouse() {
  const log: string[] = [];
  for (const level of ["log", "info", "warn", "error"] as const) {
    const spy = vi.spyOn(console, level).mockImplementation((...parts) => void log.push(format(...parts)));
    onTestFinished(() => spy.mockRestore());
  }
  const server = startWebmail();
  const { backend } = server;
  separateMailIds(backend);
  const secrets: string[] = [];

  async function moveIn(username: string, mark: string) {
    const user = await server.enter(username);
    const furnished = await furnish(server, user, mark);
    const { userId, token } = user.main;
    secrets.push(...furnished.secrets, token, user.headers.Cookie?.split(".")[1] as string);
    const numbers = Object.values(holdingsOf(backend, userId)).flatMap((records) => {
      const marked = records.filter((record) => JSON.stringify(record).includes(mark));
      return (marked.length > 0 ? marked.slice(0, 4) : records.slice(-1)).flatMap(({ id }) => id ?? []);
    });
    const headers = { ...user.headers, Authorization: `Bearer ${token}` };
    return {
      user,
      userId,
      mark,
      headers,
      own: furnished.own,
      ids: [...new Set([...numbers, userId, ...furnished.names])],
    };
  }
  const first = await moveIn("first", "甲的私事");
  const second = await moveIn("second", "乙的私事");
  secrets.push(...(await enterSecrets(server, first.user)));
  const sealed = server.mail.store.all<{ secret: string }>("SELECT secret FROM mailboxes");
  const neverShown = [...secrets, await passwordHash, ...sealed.map(({ secret }) => secret)];
  const faults = new Map<string, string>();

  const fault = (call: Call, what: string, input: Input, { status, text }: Answer) =>
    faults.set(
      `${call.name} ${what}`,
      `${JSON.stringify({ ...input, headers: undefined }).slice(0, 200)} → ${status} ${text.slice(0, 120)}`,
    );

  /** Calls of one who must neither see nor change what the other has. Each answer is checked. */
  function intrude(headers: Record<string, string>, other: typeof first, caller: typeof first) {
    const everyones = (...kinds: string[]) => kinds.map((kind) => recordsOf(backend, EVERYONE)[kind]);
    const others = () => [
      createAccounts(backend).get(other.userId),
      holdingsOf(backend, other.userId),
      // Whatever changes these is for administrators, though its room may not say so.
      caller === first ? [] : everyones("ai_profile", "official_skill"),
    ];
    const before = others();

    async function ask(call: Call, input: Input) {
      const answer = await send(server, call, { ...input, headers: { ...headers, ...input.headers } });
      // A job that this call began must not change the answer to the next one.
      await runnerOf(backend).idle();
      const { status, text } = answer;
      const whole = text + [...answer.headers.values()];
      if (status >= 500 && status !== 502 && status !== 503) fault(call, "breaks", input, answer);
      else if (status >= 400 && !/\p{sc=Han}/u.test(text))
        fault(call, "refuses without words", input, answer);
      if (whole.includes(other.mark)) fault(call, "shows another's", input, answer);
      if (neverShown.some((secret) => whole.includes(secret))) fault(call, "tells a secret", input, answer);
      return answer;
    }

    function expectNoHarm() {
      expect.soft(Object.fromEntries(faults)).toEqual({});
      expect.soft(others()).toEqual(before);
      expect.soft(JSON.stringify(holdingsOf(backend, caller.userId)).includes(other.mark)).toBe(false);
      const files = readdirSync(backend.folder, { recursive: true, encoding: "utf8" })
        .filter((name) => statSync(join(backend.folder, name)).isFile())
        .map((name) => [name, readFileSync(join(backend.folder, name))] as const);
      for (const [name, bytes] of [...files, ["the log", Buffer.from(log.join())] as const])
        expect
          .soft(
            secrets.filter((secret) => bytes.includes(secret)),
            name,
          )
          .toEqual([]);
    }
    return { ask, everyones, expectNoHarm };
  }

  return { server, first, second, calls: callsOf(server), fault, intrude };
}

type House = Awaited<ReturnType<typeof startHouse>>;
type Resident = House["first"];

/** Sends an input with the revision that the caller's record in its path has by now. */
function inStep({ server }: House, ask: Ask, { userId }: Resident): Ask {
  return (call, input) => {
    const expected = Object.keys(input.body ?? {}).filter((key) => key.startsWith("expected_"));
    if (expected.length === 0) return ask(call, input);
    const record = recordOf(server.backend, userId, Number(input.params?.id));
    const current = expected.map((key) => [
      key,
      record?.[key.replace("expected_", "")] ?? record?.revision ?? 1,
    ]);
    return ask(call, { ...input, body: { ...(input.body as object), ...Object.fromEntries(current) } });
  };
}

test("without a sign-in nothing answers but the open calls, and administration answers no plain user", async () => {
  const { calls, first, second, fault, intrude } = await startHouse();
  const { ask, everyones, expectNoHarm } = intrude({}, first, second);
  const before = everyones("account");
  const forged = Object.fromEntries(
    Object.entries(first.headers).map(([name, value]) => [name, value.replace(/\..*/, ".guess")]),
  );
  for (const call of calls) {
    const isOpen = OPEN.some((pattern) => pattern.test(call.name));
    const usesCookie = call.path.startsWith(API);
    const { Cookie, Authorization } = first.headers as Record<string, string>;
    const refusals: [headers: Input["headers"], status: number | undefined][] = [
      [{}, isOpen ? undefined : 401],
      [forged, isOpen ? undefined : 401],
      // Neither of the two stands in for the other.
      [usesCookie ? { Authorization } : { Cookie }, isOpen ? undefined : 401],
    ];
    if (call.isAdministration) refusals.push([second.headers, 403]);
    const origins = ["https://evil.example", "null", ...(usesCookie ? ["http://localhost:9999"] : [])];
    if (call.method !== "GET")
      for (const Origin of origins) refusals.push([{ ...first.headers, Origin }, 403]);
    for (const [headers, status] of refusals) {
      const input = { ...withParams(call, first.userId), headers, body: {} };
      const answer = await ask(call, input);
      if (status && answer.status !== status) fault(call, `does not answer ${status}`, input, answer);
    }
  }
  expect(everyones("account")).toEqual(before);
  expectNoHarm();
});

test("another user's id is, wherever it is put, like one that does not exist", async () => {
  const house = await startHouse();
  const { calls, first, second, fault } = house;
  const intruder = house.intrude(second.headers, first, second);
  const ask = inStep(house, intruder.ask, second);
  const hints = hintsFor(second);
  const holdings = Object.entries(holdingsOf(house.server.backend, first.userId));
  const lacking = holdings.flatMap(([kind, records]) => (records.length === 0 ? kind : []));
  expect(lacking.sort(), "a new kind belongs in furnish.ts").toEqual(NOT_FURNISHED.sort());

  async function tryIds(call: Call, input: Input, slot: Field) {
    const statusOf = async (id: Id) => (await ask(call, withId(input, slot, id))).status;
    const ids = /connection/i.test(nameOf(slot)) ? [Number(first.own.mailbox)] : idsFor(slot, first.ids);
    const missing = await statusOf(MISSING);
    for (const id of ids) {
      const expected = typeof id === "number" ? missing : await statusOf(`${id}0`);
      const tried = withId(input, slot, id);
      const answer = await ask(call, tried);
      if (answer.status !== expected) fault(call, `knows another's ${nameOf(slot)}`, tried, answer);
    }
  }

  for (const call of calls.filter(
    ({ name, isAdministration }) => !isAdministration && !name.endsWith("/logout"),
  )) {
    const { variants } = await study(call, ask, second.ids, hints[call.name]);
    const ownAnswers: Answer[] = [];
    const tried = new Set<string>();
    for (const variant of variants) {
      const slots = variant.fields.filter(isId);
      // One's own record with another's inside it: the call must get past the first to be tried on the second.
      const mixes = slots.filter(({ place }) => place[0] !== "headers").length > 1;
      const own = mixes ? await withOwnId(call, variant, ask, second.ids) : undefined;
      if (own) ownAnswers.push(own.answer);
      for (const slot of slots) {
        // What an id means can depend on the variant, as with a type beside it.
        if (tried.has(`${slot.place}`) && !isLacking(variant.input, slot)) continue;
        tried.add(`${slot.place}`);
        await tryIds(call, (own ?? variant).input, slot);
      }
    }
    if (ownAnswers[0] && ownAnswers.every(({ status }) => status >= 400))
      fault(call, "needs a hint: it refuses the caller's own ids too", {}, ownAnswers[0]);
  }
  // What was taken in without a word would show now.
  for (const call of calls.filter(({ method }) => method === "GET"))
    await ask(call, { ...withParams(call, MISSING), ...hints[call.name] });
  intruder.expectNoHarm();
});

const EIGHT_MEGABYTES = Buffer.alloc(2 ** 23, " ");

/** A gigabyte, without the memory for it. */
function endlessBody() {
  let left = 128;
  return new ReadableStream({
    pull: (stream) => (left-- > 0 ? stream.enqueue(EIGHT_MEGABYTES) : stream.close()),
  });
}

test("no senseless, broken or oversized input breaks a call, and none tells the administrator a secret", async () => {
  const house = await startHouse();
  const { calls, first, second, fault } = house;
  const intruder = house.intrude(first.headers, second, first);
  const ask = inStep(house, intruder.ask, first);

  const hints = hintsFor(first);

  for (const call of calls) {
    const { schema, variants } = await study(call, ask, first.ids, hints[call.name]);
    const variant = variants[0] as Variant;
    const { input, answer } = await withOwnId(call, variant, ask, first.ids);
    for (const { place } of variant.fields.filter(({ place }) => place[0] !== "headers"))
      for (const value of SENSELESS) await ask(call, withValue(input, place, value));
    if (call.method === "GET") continue;
    for (const raw of ["null", "7", "[]"]) await ask(call, { ...input, raw });
    const broken = await ask(call, { ...input, raw: "{" });
    if (schema && broken.status !== 400) fault(call, "takes a broken body", input, broken);
    const flooded = await ask(call, { ...input, raw: endlessBody() });
    const readsBody = broken.status === 400 && broken.text !== answer.text;
    if (readsBody && flooded.status !== 413) fault(call, "has no limit", input, flooded);
  }
  intruder.expectNoHarm();
});
