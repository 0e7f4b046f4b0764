/*
 * Plays a full disk by making database writes throw an error with SQLite's code SQLITE_FULL, then
 * gives the room back and checks that the same engine carries on. The first test refuses the
 * creation of the tables, the second whatever is written after a sync's first round. Each test has
 * a backend of its own, and console.error is silenced meanwhile.
 */
import Database from "libsql";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startBackend } from "../testing";
import { mailEngine } from "./engine";
import { sampleMail } from "./sampleMail";
import { DEMO_DOMAIN } from "./servers/demo-domain";
import { connectDemo } from "./testing";

const refusal = () => Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(async () => {
  // First, so that the engine closes on the real store even if a test failed while the disk was
  // still full.
  vi.restoreAllMocks();
  await mailEngine(server.backend).close();
  server.close();
});

test("the first mailbox can be connected as soon as there is room for it", async () => {
  const { userId } = server.enter("chenyu");
  const { exec } = Database.prototype;
  const full = vi.spyOn(Database.prototype, "exec").mockImplementation(function (
    this: Database.Database,
    sql,
  ) {
    // Other statements still reach the real method, called with the same database as `this`.
    if (sql.includes("CREATE TABLE mailboxes")) throw refusal();
    return exec.call(this, sql);
  });
  await expect(connectDemo(server.backend, userId)).rejects.toMatchObject({ code: "SQLITE_FULL" });
  full.mockRestore();
  expect(await connectDemo(server.backend, userId)).toMatchObject({ state: "connected" });
});

test("a disk that the mails of a new mailbox fill up ends neither the server nor the sync", async () => {
  const { userId } = server.enter("chenyu");
  const { store, demo, mailboxes } = mailEngine(server.backend);
  const address = `big@${DEMO_DOMAIN}`;
  const inbox = demo.folder(userId, address, "inbox").id;
  for (let number = 1; number <= 200; number++) {
    const time = store.now() - number * 60_000;
    demo.put(inbox, { raw: sampleMail(number, address, time), time });
  }
  const { run, transaction } = store;
  let isFull = false;
  vi.spyOn(store, "run").mockImplementation((sql, ...values) => {
    // Nothing resets the flag once it is true, because this throw comes before the assignment
    // below.
    if (isFull) throw refusal();
    // The first round is through, and the rest comes batch by batch.
    isFull = sql.includes("synced_at");
    // The statement that names synced_at is itself still stored; the next write is the first
    // refused.
    return run(sql, ...values);
  });
  vi.spyOn(store, "transaction").mockImplementation((work) => {
    if (isFull) throw refusal();
    return transaction(work);
  });
  const mails = () => store.get<{ count: number }>("SELECT count(*) AS count FROM messages")?.count;

  const { id } = await connectDemo(server.backend, userId, "big");
  // Shows that the disk did fill up before all 200 mails were in.
  expect(mails()).toBeLessThan(200);
  vi.restoreAllMocks();
  await mailboxes.settled(userId, id);
  expect(mails()).toBeGreaterThanOrEqual(200);
});
