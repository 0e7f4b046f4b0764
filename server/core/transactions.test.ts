import { expect, test } from "vitest";
import { startBackend } from "../testing";
import { startWebmail } from "../webmail/testing";
import type { Bulky } from "./bulky";
import type { Stored } from "./data";
import { defineBulkyKind, defineKind } from "./kinds";

const ENTRY = defineKind<Stored>("entry");
const PAGE = defineBulkyKind<Bulky>("page", { searchText: () => "文字" });

/** What is written to in one call, by name. */
function openAll() {
  const { backend, mail } = startWebmail();
  const { data } = backend;
  const [entries, pages] = [data.collection(ENTRY), data.bulky(PAGE)];
  const { store } = mail;
  return {
    "a record": {
      transaction: data.transaction,
      write: () => void entries.insert(1, {}),
      count: () => entries.list(1).length,
    },
    "a bulky record": {
      transaction: data.transaction,
      write: () => void pages.append(1, 7, {}),
      count: () => pages.page(1, 7).length,
    },
    "a row of the mail": {
      transaction: store.transaction,
      write: () =>
        void store.run("INSERT INTO demo_folders (owner, address, path) VALUES (1, 'me', random())"),
      count: () => store.all("SELECT id FROM demo_folders").length,
    },
  };
}

test.each(["a record", "a bulky record", "a row of the mail"] as const)(
  "%s: a second write of one turn wants a transaction, another request's does not",
  async (name) => {
    const { transaction, write } = openAll()[name];
    write();
    expect(write).toThrow("transaction");
    await null;
    write();
    transaction(() => {
      write();
      write();
    });
    async function request() {
      for (let step = 0; step < 3; step++) {
        await null;
        write();
      }
    }
    await Promise.all([request(), request()]);
  },
);

test.each(["a record", "a bulky record", "a row of the mail"] as const)(
  "%s: a transaction refuses work that waits, and undoes what it has written",
  async (name) => {
    const { transaction, write, count } = openAll()[name];
    const waiting = async () => write();
    expect(() => transaction(waiting)).toThrow("promise");
    expect(() => transaction(() => void transaction(waiting))).toThrow("promise");
    expect(count()).toBe(0);
    transaction(write);
    expect(count()).toBe(1);
  },
);

test("requests that come at once each write in a turn of their own", async () => {
  const server = startBackend();
  const callers = ["chenyu", "linmo"].map(server.enter);
  const answers = await Promise.all(callers.map((call) => call("POST /auth/logout")));
  expect(answers.map(({ status }) => status)).toEqual([200, 200]);
  server.close();
});
