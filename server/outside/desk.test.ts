/*
 * Checks who may open the desk, for how long, and that nothing but a posted, known action has an
 * effect. Requests go straight to the app without a token, so the ticket in the address is all
 * that identifies the user.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { removeOwner } from "../core/rooms";
import { createSessions } from "../core/sessions";
import { startBackend } from "../testing";
import { createOutages, deskAddress } from ".";
import { deskOf } from "./testing";

let server: ReturnType<typeof startBackend>;
let user: number;
beforeEach(() => {
  server = startBackend();
  user = server.enter("me").userId;
});
afterEach(() => server.close());

const statusOf = async (path: string, method = "GET") => (await server.app.request(path, { method })).status;

test("a ticket opens the desk of its own user, while it holds and the account exists", async () => {
  const other = server.enter("other").userId;
  const address = deskAddress(server.backend, user, "feishu");
  expect(await statusOf(address)).toBe(200);
  // The ticket still holds, as it names no service; only the section is missing.
  expect(await statusOf(address.replace("feishu", "nothing"))).toBe(404);
  // In turn: no ticket, another user's id, and an expiry moved far ahead by a 9 put before its 13
  // digits. The signature covers both user and expiry, so neither altered ticket matches.
  for (const forged of [
    "/desk/feishu",
    address.replace(`=${user}.`, `=${other}.`),
    address.replace(/\.(?=\d{13}\.)/, ".9"),
  ]) {
    expect([await statusOf(forged), await statusOf(forged, "POST")]).toEqual([403, 403]);
  }

  const ofRemoved = deskAddress(server.backend, other, "feishu");
  await removeOwner(server.backend, other);
  expect(await statusOf(ofRemoved)).toBe(403);
  // Exactly the ticket's lifetime. The expiry itself already counts as too late, so no extra
  // millisecond is needed.
  server.passTime(12 * 3_600_000);
  expect(await statusOf(address)).toBe(403);
});

test("a ticket outlives a further sign-in, but not the end of its own", async () => {
  const sessions = createSessions(server.backend);
  const { token, userId } = server.enter("leaver");
  const first = deskAddress(server.backend, userId, "feishu");
  // Opened after the ticket was given, so its id lies above the newest one in the ticket and stays
  // out of the signature.
  const elsewhere = sessions.open(userId, false);
  expect(await statusOf(first)).toBe(200);
  sessions.close(token);
  expect([await statusOf(first), await statusOf(first, "POST")]).toEqual([403, 403]);

  // Given while only `elsewhere` is open, so this ticket hangs on that sign-in alone.
  const second = deskAddress(server.backend, userId, "feishu");
  expect(await statusOf(second)).toBe(200);
  sessions.renew(userId, elsewhere);
  server.passTime(60_000);
  expect(await statusOf(second)).toBe(403);
});

test("only a known action changes anything, and no text is read as HTML", async () => {
  // The query names an action, yet a GET must not carry it out: `isDown` stays false.
  const address = `${deskAddress(server.backend, user, "feishu")}&action=fail&done=<img src=x>`;
  expect(await (await server.app.request(address)).text()).toContain("&lt;img src=x&gt;");
  expect(createOutages(server.backend).isDown(user, "feishu")).toBe(false);
  expect(await deskOf(server, user, "feishu")("constructor")).toBe("400 没有这项操作。");
});
