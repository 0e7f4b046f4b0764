/*
 * Tests the settings routes for merging, separation between users and the limits on a change. Each
 * test has a fresh backend, and state is checked by reading it back through the API.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

test("settings merge, are found by prefix and belong to one user", async () => {
  const user = server.enter("chenyu");
  const other = server.enter("linmo");
  await user("PUT /settings", { themeMode: "dark", quick_notes_templates: "[]" });
  // The empty string is a value like any other: the key is kept, not removed.
  await user("PUT /settings", { themeMode: "light", "todo/宽度": "" });
  await other("PUT /settings", { themeMode: "auto" });

  expect((await user("GET /settings")).body).toEqual({
    themeMode: "light",
    quick_notes_templates: "[]",
    "todo/宽度": "",
  });
  expect((await user("GET /settings?prefix=quick_notes_")).body).toEqual({ quick_notes_templates: "[]" });
  // The slash in the key must be encoded, or the path would have one segment too many for the
  // route.
  await user(`DELETE /settings/${encodeURIComponent("todo/宽度")}`);
  expect(Object.keys((await user("GET /settings")).body)).toEqual(["themeMode", "quick_notes_templates"]);
  expect((await other("GET /settings")).body).toEqual({ themeMode: "auto" });
});

test("a refused change leaves every setting as it was", async () => {
  const user = server.enter("chenyu");
  await user("PUT /settings", { themeMode: "dark" });
  // With the stored themeMode these would make 2002 keys, above the limit of 2000.
  const many = Object.fromEntries(Array.from({ length: 2001 }, (_, index) => [`key${index}`, "x"]));
  // The first case holds one valid entry beside a bad one, which shows that nothing is saved in
  // part.
  for (const changes of [
    { themeMode: "light", width: 3 },
    ["themeMode"],
    null,
    { ["k".repeat(201)]: "" },
    many,
  ]) {
    expect((await user("PUT /settings", changes)).status).toBe(400);
  }
  // Each character takes three bytes in UTF-8, so this is about 10.8 MB and too large, while the 9
  // MB of templates below are accepted.
  const tooLong = await user("PUT /settings", { themeMode: "字".repeat(3_600_000) });
  expect(tooLong).toMatchObject({ status: 413, body: { error: "内容过大，请精简后重试" } });
  expect((await user("GET /settings")).body).toEqual({ themeMode: "dark" });

  const templates = "模".repeat(3_000_000);
  await user("PUT /settings", { quick_notes_templates: templates });
  expect((await user("GET /settings")).body.quick_notes_templates).toBe(templates);
});
