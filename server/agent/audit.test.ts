/*
 * Checks that tampering with stored events or grants shows up in the audit's answers. The tests
 * first make real records through the routes, then change the stored data directly, past the code
 * that signs, and ask the health route again. A fresh backend with one account serves each test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Stored } from "../core/data";
import { startBackend } from "../testing";
import { EVENT, type StoredEvent } from "./records";
import { openThread } from "./testing";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;

beforeEach(() => {
  server = startBackend();
  me = server.enter("alice");
});
afterEach(() => server.close());

const health = async () => (await me("GET /harness/admin/audit-health")).body;
const events = () => server.backend.data.bulky(EVENT);

/**
 * Swaps a word inside the stored change and leaves its signature as it was, so the two no longer
 * fit.
 */
const changing = ({ id, change }: StoredEvent) =>
  events().update(me.userId, id, { change: JSON.parse(JSON.stringify(change).replace("买牛奶", "买咖啡")) });
const removing = ({ id }: StoredEvent) => events().remove(me.userId, id);

// Taking out a middle event breaks the signature of the next signed one. Removing the last leaves
// an intact chain, and only the signature kept on the run gives it away.
test.each([
  ["changed", "confirmation.requested", changing],
  ["taken out", "item.completed", removing],
  ["cut off the end", "run.completed", removing],
])("an event that was %s makes its run invalid", async (_how, type, tamper) => {
  const thread = await openThread(server, me);
  const run = await thread.decide(await thread.say("添加待办 买牛奶", { approvalMode: "ask" }));
  // A second, untouched run: two are checked, yet only one may turn invalid.
  await thread.say("演示计划");
  expect(await health()).toMatchObject({ status: "healthy", checked_runs: 2, signing_key_available: true });

  const stored = events().page(me.userId, Number(run.id));
  tamper(stored.find(({ change }) => change.type === type) as StoredEvent);
  expect(await health()).toMatchObject({ status: "attention", invalid_runs: 1 });
});

test("a grant keeps only its own scopes; a forged one gives nothing until it is saved again", async () => {
  const path = "/harness/extensions/connector.web";
  const save = (enabled: boolean) => me(`PUT ${path}`, { enabled, scopes: ["mail.send", "web.read"] });
  const choices = async () => (await me("GET /agent-workspace/extensions")).body.connectors;
  // `mail.send` is no scope of this connector, so it is dropped without an error.
  expect((await save(true)).body).toMatchObject({ status: "enabled", granted_scopes: ["web.read"] });
  expect((await choices()).map(({ readiness }: { readiness: string }) => readiness === "ready")).toEqual([
    false,
    false,
    true,
  ]);
  expect((await save(false)).body).toMatchObject({ status: "disabled", granted_scopes: [] });

  const grants = server.backend.data.collection<Stored & { changes: object[] }>({
    name: "agent_connector_grant",
    bulky: false,
  });
  // The two saves left two changes, the second with no scopes. The forgery puts `web.read` into
  // that second one under its old signature.
  for (const { id, changes } of grants.list(me.userId)) {
    grants.update(
      me.userId,
      id,
      { changes: [changes[0] ?? {}, { ...changes[1], scopes: ["web.read"] }] },
      { quiet: true },
    );
  }
  expect((await me(`GET ${path}/audit`)).body).toEqual({ valid: false });
  expect((await choices())[2].readiness).toBe("invalid_grant");
  expect(await health()).toMatchObject({ status: "attention", invalid_extensions: 1 });

  // The broken chain is dropped and a new one begins with this change, so the grant verifies
  // again.
  await save(true);
  expect((await me(`GET ${path}/audit`)).body).toEqual({ valid: true });
});
