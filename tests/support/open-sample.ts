/*
 * Starts a backend, gives it three accounts and keeps it up until a signal ends the wait, then
 * removes it. "admin" gets no records, "few" gets the basic set, and "many" gets the same set with
 * large batches on top.
 */
import { once } from "node:events";
import { type Account, Backend } from "./backend";
import { fillAccount } from "./fillAccount";

const PASSWORD = "sample sample";
const DAY_MS = 86_400_000;

const backend = new Backend();
await backend.start();
/**
 * The answer comes without the password, which is put back because an `Account` carries one.
 */
const enter = async (username: string): Promise<Account> => ({
  ...(await backend.lever<Omit<Account, "password">>("account", { username, password: PASSWORD })),
  password: PASSWORD,
});

await enter("admin");
const now = new Date();
await fillAccount(backend, await enter("few"), now);

const many = await enter("many");
await fillAccount(backend, many, now);
const user = many.user.id;
const [from, until] = [-180, 180].map((days) => new Date(now.getTime() + days * DAY_MS));
await backend.lever("tasks", { user, lists: 20, tasks: 500 });
await backend.lever("notes", { user, notes: 500 });
await backend.lever("cloud-notes", { user, notes: 500, notebooks: 20 });
await backend.lever("events", { user, events: 500, from, until });
await backend.lever("reading-shelf", { user, books: 500, notesEach: 3 });
await backend.lever("knowledge", { user, sources: 500, cards: 500, pages: 500 });
await backend.lever("mail/fill", { user, count: 500 });

console.log(`
  ${backend.origin}

  Sign in as "few", who has a little of everything, as "many", who has five hundred of most, or as "admin".
  The password is "${PASSWORD}". All of it goes when you press Ctrl+C.
`);
// Listening for these signals replaces Node's default of ending the process at once, so the
// removal below still runs.
await Promise.race([once(process, "SIGINT"), once(process, "SIGTERM")]);
await backend.remove();
