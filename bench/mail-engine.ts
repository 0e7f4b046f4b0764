/*
 * Measures mail handling against a local Dovecot: how fast a mailbox fills, how other requests
 * fare meanwhile, and how pages, searches and memory grow with the number of mails. mailEngine
 * starts the IMAP and SMTP servers and runs its three parts one after another, so that they do not
 * compete for the machine. The parts share their steps: stock a mailbox, connect an account to it
 * and, where the whole content matters, wait in settle. In each pair of samples the first is the
 * yardstick and the second is held against it.
 */
import { readFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import type { EmailRow, MailAccount, MailAccountInput } from "common/mail";
import PostalMime from "postal-mime";
import { findDovecot } from "../scripts/dovecot.mjs";
import { RARE_WORD, sampleMail } from "../server/mail/sampleMail";
import { BEGINNING_BYTES } from "../server/mail/servers/mail-server";
import {
  type Dovecot,
  makeCertificate,
  PASSWORD,
  startDovecot,
} from "../server/mail/test-servers/startDovecot";
import { startRelay } from "../server/mail/test-servers/startRelay";
import { DOMAIN, type Smtp, startSmtp } from "../server/mail/test-servers/startSmtp";
import { type Account, Backend } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { interleaved, type Pair, percentile95, type Row, ratioRow } from "./tools";

interface Servers {
  dovecot: Dovecot;
  smtp: Smtp;
}

interface Reader {
  backend: Backend;
  account: Account;
}

/** Requests come at their own pace, whether or not the one before has been answered. */
const REQUEST_EVERY_MS = 20;

const ROUND_TRIP_MS = 200;

async function timed(work: () => Promise<unknown>) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** In MB: "VmRSS" is the present size, "VmHWM" the largest so far. */
const memory = ({ pid }: Backend, name: "VmRSS" | "VmHWM") =>
  Number(readFileSync(`/proc/${pid}/status`, "utf8").match(`${name}:\\s*(\\d+)`)?.[1]) / 1000;

/**
 * Each reader gets a backend of its own and an account on it. The await before use matters:
 * without it the backend would be removed while the work is still going on.
 */
async function withReader<Result>(use: (reader: Reader) => Promise<Result>) {
  const backend = new Backend();
  try {
    await backend.start();
    return await use({ backend, account: await register(backend) });
  } finally {
    await backend.remove();
  }
}

/** Fetches and parses all mails with the libraries alone. */
async function bareFetch(
  { dovecot }: Servers,
  address: string,
  { parses = true, port = dovecot.ports.tls } = {},
) {
  const client = await dovecot.client(address, port);
  const { exists } = await client.mailboxOpen("INBOX");
  const query = {
    flags: true,
    internalDate: true,
    bodyStructure: true,
    source: { maxLength: BEGINNING_BYTES },
  };
  // Sequence numbers start at 1 and ranges include both ends: 1:200, 201:400 and so on, the last
  // cut off at the size of the mailbox. An empty mailbox is not fetched at all.
  for (let first = 1; first <= exists; first += 200)
    for (const { source } of await client.fetchAll(`${first}:${Math.min(first + 199, exists)}`, query))
      if (parses) await PostalMime.parse(source as Buffer);
  await client.logout();
}

/** Gives the address of a mailbox that has been read once, so that Dovecot has its index as a real server would. */
async function stock(servers: Servers, count: number) {
  // The address depends on the count alone, so two boxes of the same size would share it. The
  // sizes used here, 100, 500, 5,000, 20,000 and 50,000, all differ.
  const address = `holds${count}@${DOMAIN}`;
  // Mails lie a minute apart. Number 100 in a box of 100 is dated 120 minutes back, so the newest
  // are still in the past.
  const oldest = Date.now() - (count + 120) * 60_000;
  servers.dovecot.stock(address, count, (number) => {
    const time = oldest + number * 60_000;
    return { raw: sampleMail(number, address, time), time };
  });
  await bareFetch(servers, address, { parses: false });
  return address;
}

const connect = (
  { dovecot, smtp }: Servers,
  { backend, account }: Reader,
  address: string,
  port = dovecot.ports.starttls,
) =>
  backend.call<MailAccount>(account, "/mail/accounts", {
    provider: "custom",
    email: address,
    display_name: "",
    username: address,
    password: PASSWORD,
    imap_host: "localhost",
    imap_port: port,
    smtp_host: "localhost",
    smtp_port: smtp.port,
    imap_tls: true,
    smtp_tls: true,
    color: "#3b82f6",
  } satisfies MailAccountInput);

const page = ({ backend, account }: Reader, offset = 0) =>
  backend.call<EmailRow[]>(account, `/mail/emails?limit=50&offset=${offset}`);

/** Waits for the whole fill; every fifth sample answers another. */
async function settle({ backend, account }: Reader, mails: number) {
  const { threads } = await backend.lever<{ threads: number }>("mail/settle", { user: account.user.id });
  // The other four fifths each begin a thread: 20,000 mails have to give exactly 16,000 threads.
  if (threads !== mails * 0.8) throw new Error(`${threads} threads of ${mails} mails`);
}

async function requestTimes({ backend, account }: Reader, until: Promise<unknown>) {
  // Holds promises, not numbers: a slow answer does not delay the next request, and those still
  // open when the work ends are waited for and counted.
  const times: Promise<number>[] = [];
  const timer = setInterval(() => times.push(timed(() => backend.call(account, "/todos"))), REQUEST_EVERY_MS);
  await until.finally(() => clearInterval(timer));
  return Promise.all(times);
}

async function firstFill(servers: Servers): Promise<Row[]> {
  const addresses: Pair<string> = [await stock(servers, 100), await stock(servers, 20_000)];
  const firstPages = await withReader((reader) =>
    interleaved(7, addresses, async (address) => {
      let id = 0;
      const time = await timed(async () => {
        ({ id } = await connect(servers, reader, address));
        while ((await page(reader)).length < 50) await wait(5);
      });
      // page() asks for the mails of the user, whatever their account, so these have to go before
      // the next run. Otherwise 50 could be there from the start. The deletion itself is not
      // timed.
      await reader.backend.call(reader.account, `/mail/accounts/${id}`, undefined, "DELETE");
      return time;
    }),
  );

  const requests: Pair<number[]> = [[], []];
  const peaks: number[] = [];
  const fill = () =>
    withReader(async (reader) => {
      // Warm-up, not kept. The four seconds after it give about 200 requests, one each 20 ms, as
      // the usual time.
      await requestTimes(reader, wait(1000));
      requests[0].push(...(await requestTimes(reader, wait(4000))));
      const filling = timed(() => connect(servers, reader, addresses[1]).then(() => settle(reader, 20_000)));
      requests[1].push(...(await requestTimes(reader, filling)));
      // VmHWM is a peak over the life of the process, so each fill is given a fresh backend.
      peaks.push(memory(reader.backend, "VmHWM"));
      // The fill's own time, without the start of the backend and the five seconds of quiet
      // requests.
      return filling;
    });
  const fills = await interleaved(3, [() => timed(() => bareFetch(servers, addresses[1])), fill], (run) =>
    run(),
  );

  return [
    ratioRow("Mail: connecting to the first page, 20,000 mails against 100", firstPages, 2),
    ratioRow("Mail: first fill of 20,000 against a bare fetch with parsing", fills, 2),
    { what: "Mail: the server's memory during that fill", value: Math.max(...peaks), unit: "MB", limit: 400 },
    ratioRow("Mail: other requests during that fill, 95th percentile", requests, 3, { of: percentile95 }),
  ];
}

/** From a provider on another continent. */
async function distantFill(servers: Servers): Promise<Row> {
  const address = await stock(servers, 5000);
  const { tls, starttls } = servers.dovecot.ports;
  // Both fetches cross the same delay but on different ports, the bare one on that for TLS, the
  // backend on that for STARTTLS. The mailbox has been stocked before, without the delay.
  const relays = await Promise.all([startRelay(tls, ROUND_TRIP_MS), startRelay(starttls, ROUND_TRIP_MS)]);
  const [direct, upgraded] = relays;
  const fill = () =>
    withReader((reader) =>
      timed(() => connect(servers, reader, address, upgraded.port).then(() => settle(reader, 5000))),
    );
  const bare = () => timed(() => bareFetch(servers, address, { port: direct.port }));
  const fills = await interleaved(3, [bare, fill], (run) => run());
  for (const relay of relays) relay.stop();
  return ratioRow("Mail: first fill over a line of 200 ms against a bare fetch with parsing", fills, 2);
}

async function reading(servers: Servers, readers: Pair<Reader>): Promise<Row[]> {
  const sizeOf = (reader: Reader) => (reader === readers[0] ? 500 : 50_000);
  let largest = "";
  for (const reader of readers) {
    // The small reader comes first, so after the loop this is the address of the box with 50,000
    // mails, which the search below opens.
    largest = await stock(servers, sizeOf(reader));
    await connect(servers, reader, largest);
    await settle(reader, sizeOf(reader));
  }
  // After a start: what a fill has used is handed back to the system only when the collector gets to it.
  const atRest = await interleaved(3, readers, async (reader) => {
    await reader.backend.stop();
    await reader.backend.start();
    // The mails have to outlast the restart: settle checks the number of threads again before the
    // memory is read.
    await settle(reader, sizeOf(reader));
    return memory(reader.backend, "VmRSS");
  });
  const threads = ({ backend, account }: Reader, text?: string) =>
    backend.lever<{ threads: unknown[] }>("mail/threads", { user: account.user.id, text });

  // Offsets run from 0 to 450 and start again: the ten pages that the small box of 500 mails can
  // fill.
  const pages = await interleaved(100, readers, (reader, run) => timed(() => page(reader, (run % 10) * 50)));
  const threadPages = await interleaved(100, readers, (reader) => timed(() => threads(reader)));
  const openings = await interleaved(100, readers, async (reader, run) => {
    // Another mail in each run, the first one of a page that begins at that offset. Finding its id
    // is not part of the time.
    const [mail] = await page(reader, run);
    return timed(() => reader.backend.call(reader.account, `/mail/emails/${mail?.id}`));
  });

  const client = await servers.dovecot.client(largest);
  await client.mailboxOpen("INBOX");
  const searchers: Pair<() => Promise<unknown[]>> = [
    async () => (await client.search({ body: RARE_WORD })) || [],
    async () => (await threads(readers[1], RARE_WORD)).threads,
  ];
  const searches = await interleaved(5, searchers, (search) =>
    timed(async () => {
      // Both sides have to find at least 50, so that a search that comes back with too little
      // cannot pass for a fast one.
      if ((await search()).length < 50) throw new Error("The search found less than a page");
    }),
  );
  await client.logout();

  return [
    ratioRow("Mail: a page of mails, 50,000 against 500", pages, 1.3),
    ratioRow("Mail: a page of threads, 50,000 against 500", threadPages, 1.3),
    ratioRow("Mail: opening one, 50,000 against 500", openings, 1.3),
    ratioRow("Mail: first page of a search in 50,000 bodies against Dovecot's SEARCH", searches, 0.2),
    ratioRow("Mail: memory after a start and a sync, 50,000 against 500", atRest, 1.2, { unit: "MB" }),
  ];
}

/** Against a real Dovecot on this machine, with backends of its own that trust it. */
export async function mailEngine(): Promise<Row[]> {
  const program = findDovecot().path;
  // Without Dovecot there is nothing to measure against, and the benchmark adds no rows.
  if (!program) return [];
  const certificate = makeCertificate();
  // These are set before withReader starts the first backend, and taken back once the last one is
  // gone.
  Object.assign(process.env, { MAIL_CA_FILE: certificate.file, MAIL_PRIVATE_HOSTS: "localhost" });
  const servers = { dovecot: await startDovecot(program, certificate), smtp: await startSmtp(certificate) };
  try {
    return [
      ...(await firstFill(servers)),
      await distantFill(servers),
      ...(await withReader((small) => withReader((large) => reading(servers, [small, large])))),
    ];
  } finally {
    await Promise.all([servers.dovecot.stop(), servers.smtp.stop()]);
    certificate.remove();
    delete process.env.MAIL_CA_FILE;
    delete process.env.MAIL_PRIVATE_HOSTS;
  }
}
