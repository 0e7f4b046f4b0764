/*
 * Drives the administrators' routes against a backend that is started anew before each test and
 * closed after it. Two accounts enter on different days: `admin` comes first and has the
 * administrator role, `user` starts without it. Figures, roles and the audit are checked through
 * the answers of the routes, and the calls within a test build on one another.
 */
import { DAY_MS } from "common/days";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openThread } from "../agent/testing";
import { startBackend } from "../testing";

let server: ReturnType<typeof startBackend>;
type User = ReturnType<typeof server.enter>;
let admin: User;
let user: User;
beforeEach(() => {
  server = startBackend(new Date(2026, 2, 1, 23, 30));
  admin = server.enter("linxia");
  // 25 hours after March 1, 23:30 (month 2 is March) it is March 3, 00:30, so a whole day without
  // a new account lies between the two.
  server.passTime(DAY_MS + 3_600_000);
  user = server.enter("chenyu");
});
afterEach(() => server.close());

const giveRole = (actor: User, { userId }: User, role: string) =>
  actor(`PUT /admin/users/${userId}`, { role });

test("the figures are counted at each call, over all accounts and without the trash", async () => {
  for (const one of [admin, user]) {
    for (const [path, body] of [
      ["/todos", { title: "待办" }],
      ["/notes", { content: "随手记" }],
      ["/cloud-notes", { title: "云笔记" }],
    ] as const) {
      await one(`POST ${path}`, body);
      // This second record goes straight to the trash, so one per account and path is left to
      // count.
      await one(`DELETE ${path}/${(await one(`POST ${path}`, body)).body.id}`);
    }
  }
  await user("POST /habits", { name: "喝水" });
  await user("POST /calendar-events", { title: "开会", start_time: "2026-03-03T10:00" });

  const { user_growth, ...totals } = (await admin("GET /admin/stats")).body;
  // Notes and cloud notes share one total: 2 accounts × 2 paths × 1 kept record = 4.
  expect(totals).toEqual({
    total_users: 2,
    total_todos: 2,
    total_notes: 4,
    total_journals: 0,
    total_events: 1,
    total_habits: 1,
    total_pomodoro: 0,
    today_new_users: 1,
  });
  expect(user_growth).toHaveLength(7);
  expect(user_growth.slice(-3)).toEqual([
    { date: "2026-03-01", count: 1 },
    { date: "2026-03-02", count: 0 },
    { date: "2026-03-03", count: 1 },
  ]);
});

test("a role holds from the next call, and one administrator always stays", async () => {
  expect((await giveRole(user, user, "admin")).status).toBe(403);
  expect((await giveRole(admin, admin, "user")).status).toBe(400);
  expect((await giveRole(admin, user, "owner")).status).toBe(400);
  expect((await admin(`DELETE /admin/users/${admin.userId}`)).status).toBe(400);
  expect((await admin("DELETE /admin/users/999")).status).toBe(404);

  await giveRole(admin, user, "admin");
  const [listed] = (await user("GET /admin/users")).body;
  expect(Object.keys(listed)).toEqual(["id", "username", "email", "role", "created_at"]);

  // Both are sent while both are administrators. The first demotion takes effect before the second
  // is carried out, so that one gets 403 and `admin` keeps the role.
  const answers = await Promise.all([giveRole(admin, user, "user"), giveRole(user, admin, "user")]);
  expect(answers.map(({ status }) => status)).toEqual([200, 403]);
  expect((await user("GET /admin/users")).status).toBe(403);
});

test("the audit tells of roles, deletions and the agent's writes without content, and outlives an account", async () => {
  const thread = await openThread(server, user);
  await thread.say("添加待办 买牛奶");
  await thread.say("今天有哪些待办");
  await giveRole(admin, user, "admin");
  await admin(`DELETE /admin/users/${user.userId}`);

  const { body } = await admin("GET /admin/audit?limit=20");
  const byAdmin = { source: "admin", actor_username: "linxia", details: { target_username: "chenyu" } };
  // Newest first. The match also fixes the number of rows at three, so the agent's mere reading
  // left none. The agent's row has lost its actor's name with the account, while `details` still
  // holds the target's.
  expect(body).toMatchObject([
    { ...byAdmin, action: "user_deleted" },
    { ...byAdmin, action: "user_updated" },
    { source: "agent", action: "添加待办", actor_username: "", actor_display_name: "" },
  ]);
  expect(JSON.stringify(body)).not.toContain("牛奶");
  expect((await admin("GET /admin/audit?limit=1")).body).toHaveLength(1);
});
