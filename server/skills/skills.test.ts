/*
 * Tests publishing, retiring and use of official skills through the API. An administrator is
 * entered before each test, and the helpers publish variations of one valid skill and read what
 * the agent is offered.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { createSkillPins } from "../agent/skill-pins";
import { startBackend } from "../testing";

let server: ReturnType<typeof startBackend>;
let admin: ReturnType<typeof server.enter>;
beforeEach(() => {
  server = startBackend();
  admin = server.enter("admin");
});
afterEach(() => server.close());

const SKILL = { id: "brief", version: "1.0.0", name: "会议简报", instructions: "先列结论" };
const publish = (fields: object = {}) => admin("POST /harness/official-skills", { ...SKILL, ...fields });
const offered = async () => (await admin("GET /agent-workspace/extensions")).body.skills;

test("the agent gets the highest stable version, and a retired number is not given again", async () => {
  // The second number is stored as 1.10.0, without spaces and "v". It ranks above 1.9.0 because
  // parts compare as numbers, and the beta is not offered although it is higher.
  for (const version of ["1.9.0", " v1.10.0 ", "2.0.0-beta.1"]) await publish({ version });
  expect(await offered()).toMatchObject([{ id: "brief", version: "1.10.0" }]);
  await admin("DELETE /harness/official-skills/brief?version=1.10.0");
  expect(await offered()).toMatchObject([{ version: "1.9.0" }]);
  // The number is refused although that version is retired.
  expect((await publish({ version: "1.10.0" })).status).toBe(409);
  // No version is given, so the remaining 1.9.0 and the beta both go.
  await admin("DELETE /harness/official-skills/brief");
  expect([await offered(), (await admin("GET /harness/official-skills/admin/versions")).body]).toEqual([
    [],
    [],
  ]);
});

test("a task is refused when it lacks what its skill requires", async () => {
  await publish({ required_capabilities: ["connector.mail.execute"] });
  await publish({ id: "digest", required_content_scopes: ["todos", "mail"] });
  await publish({
    id: "plain",
    required_capabilities: ["kelvadore.content.read", "kelvadore.todos.write"],
    required_content_scopes: ["todos", "notes", "calendar", "mail"],
  });
  // Opens a thread and starts a run in it with the same skill, since requirements are checked when
  // the run starts.
  async function start(skillId: string) {
    const context = { metadata: { skillId } };
    const { id } = (await admin("POST /agent-workspace/threads", { context })).body;
    return admin(`POST /agent-workspace/threads/${id}/runs`, { input: "你好", context });
  }
  expect((await start("brief")).body.error).toContain("会议简报");
  const pins = createSkillPins(server.backend);
  const digest = pins.pin("digest");
  // If the pin were undefined, the callback would return without throwing and the test would fail,
  // so the guard hides nothing.
  expect(() => digest && pins.requireTools(digest, [])).toThrow("邮件摘要");
  const { status, body } = await start("plain");
  expect(status).toBe(200);
  // This run did start, so it is cancelled before the backend is closed.
  await admin(`POST /agent-workspace/runs/${body.runs[0].id}/cancel`);
});

// In the last two, a source address comes without a revision, then with a branch name where a full
// commit hash or sha256 digest is required.
test.each([
  { id: "Brief" },
  { version: "1.0" },
  { required_capabilities: ["everything"] },
  { source_url: "https://example.com/skills" },
  { source_url: "https://example.com/skills", source_revision: "main" },
])("%j is refused", async (fields) => {
  expect((await publish(fields)).status).toBe(400);
});

test("everybody reads the catalogue, and only administrators change it", async () => {
  // Published by the administrator first, so the refused calls below are aimed at a skill that
  // exists.
  await publish();
  const user = server.enter("linxia");
  const answers = await Promise.all([
    user("GET /harness/official-skills"),
    user("POST /harness/official-skills", { ...SKILL, version: "2.0.0" }),
    user("DELETE /harness/official-skills/brief"),
    user("GET /harness/official-skills/admin/versions"),
  ]);
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403, 403]);
});
