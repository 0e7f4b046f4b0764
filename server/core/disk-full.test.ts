import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openThread } from "../agent/testing";
import { createKnowledgeUser } from "../knowledge/testing";
import { connectedReader } from "../reading/testing";
import { startBackend } from "../testing";

const FULL = "存放数据的磁盘已满，没有保存。请先腾出空间，再重试";
const refusal = () => Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  server.close();
});

/** From now on only this many transactions find room. Gives what makes room again. */
function fillDisk(left = 0) {
  const { data } = server.backend;
  const { transaction } = data;
  let depth = 0;
  const full = vi.spyOn(data, "transaction").mockImplementation((work) => {
    if (depth === 0 && left-- <= 0) throw refusal();
    depth++;
    try {
      return transaction(work);
    } finally {
      depth--;
    }
  });
  return () => full.mockRestore();
}

test("what a full disk did not take is not told as saved, and the reason is", async () => {
  const me = server.enter("chenyu");
  const makeRoom = fillDisk();
  expect(await me("POST /todos", { title: "买菜" })).toMatchObject({ status: 500, body: { error: FULL } });
  // A frame shows the answer itself.
  const headers = { Authorization: `Bearer ${me.token}`, "Sec-Fetch-Dest": "iframe" };
  expect(await (await server.app.request("/api/todos/tags", { headers })).text()).toBe(FULL);
  makeRoom();
  expect((await me("GET /todos")).body).toEqual([]);
  expect((await me("POST /todos", { title: "买菜" })).status).toBe(200);
});

test("long work that met a full disk is shown as failed once there is room, not as running for ever", async () => {
  const me = await connectedReader(server);
  const thread = await openThread(server, me);
  const reader = createKnowledgeUser(server, me);
  const source = await reader.collect("复盘只看事实，不评价人。".repeat(20));
  // How many transactions it takes to begin.
  const works = [
    [1, () => thread.send("列出今天的待办"), async () => (await thread.last()).status],
    [
      1,
      () => me("POST /reading/workspace/sync", {}),
      async () => (await me("GET /reading/workspace/sync")).body.status,
    ],
    [
      0,
      () => reader.preparation(`POST /sources/${source}/extract`),
      async () => (await reader.preparation("GET /workspace")).body.jobs[0].status,
    ],
  ] as const;
  for (const [left, begin, status] of works) {
    const makeRoom = fillDisk(left);
    expect((await begin()).status).toBe(200);
    await vi.waitFor(() => expect(console.error).toHaveBeenCalled());
    expect(await status()).not.toBe("failed");
    makeRoom();
    await vi.waitFor(async () => expect(await status()).toBe("failed"), 5000);
    vi.mocked(console.error).mockClear();
  }
});
