import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "./testing";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

test.each([
  ["/calendar-events", { title: "评审", start_time: "2025-05-02T01:00:00Z" }, "title"],
  ["/anniversaries", { title: "领证", date: "2015-03-12" }, "title"],
  ["/habits", { name: "读书" }, "name"],
  ["/reading/year-records", { title: "甲书", year: 2025 }, "title"],
  ["/agent-workspace/projects", { name: "改版" }, "name"],
])(
  "a change to %s that began from an older revision is refused with the record as it is now",
  async (path, fields, name) => {
    const me = server.enter("chenyu");
    const { id, revision } = (await me(`POST ${path}`, fields)).body;
    const change = (text: string, expected_revision?: number) =>
      me(`PUT ${path}/${id}`, { [name]: text, expected_revision });

    const changed = await change("在手机上改的", revision);
    expect(changed).toMatchObject({ status: 200, body: { [name]: "在手机上改的" } });
    expect(await change("迟到的", revision)).toMatchObject({ status: 409, body: { current: changed.body } });
    const { body } = await change("再改", changed.body.revision);
    expect(body[name]).toBe("再改");
    expect(await change("不说从哪一版改起")).toMatchObject({ status: 200 });
  },
);
