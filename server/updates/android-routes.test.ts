/*
 * Checks the update routes against real files in the folder of a backend that each test has to
 * itself. `publish` puts files there directly, `releaseOf` asks the API what a channel offers, and
 * `server.app.request` fetches paths as they are, without the client's "/api" prefix and JSON
 * parsing. A test has to publish before it asks, since the folder starts without packages.
 */
import { createHash } from "node:crypto";
import { mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

function publish(name: string, content: string) {
  const folder = join(server.backend.folder, "android");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), content);
  // Months count from zero, so 10 is November and the release is dated "2026-11-06". The date is
  // set and formatted in local time, so it holds in every time zone.
  utimesSync(join(folder, name), new Date(2026, 10, 6), new Date(2026, 10, 6));
}
const releaseOf = async (channel: string) =>
  (await server.client()(`GET /android/update?channel=${channel}`)).body;

test("the newest package of a channel is offered and comes as it is described", async () => {
  // Sorted as text, 13.9.0 would win over 13.29.0. The staging package is newer than both and
  // still must not show up in "stable".
  publish("quorvane-13.9.0.apk", "old");
  publish("quorvane-13.29.0.apk", "new package");
  publish("quorvane-13.29.0.txt", "修复了提醒\n");
  publish("quorvane-13.30.0-staging.apk", "for testers");
  publish("notes.apk", "no version");

  const { available, release } = await releaseOf("stable");
  expect(available).toBe(true);
  expect(release).toEqual({
    version: "13.29.0",
    versionCode: 13_029_000,
    packageName: "com.kelvadore.brenlow",
    size: 11,
    sha256: createHash("sha256").update("new package").digest("hex"),
    url: "/download/quorvane-13.29.0.apk",
    notes: "修复了提醒",
    date: "2026-11-06",
  });
  expect((await releaseOf("staging")).release).toMatchObject({
    version: "13.30.0",
    packageName: "com.kelvadore.brenlow.staging",
  });

  // Follows the address just as the release gave it; "new package" is 11 bytes long.
  const file = await server.app.request(release.url);
  expect([file.headers.get("Content-Length"), await file.text()]).toEqual(["11", "new package"]);
  const link = await server.app.request("/api/android/download");
  expect([link.status, link.headers.get("Location")]).toEqual([302, release.url]);
});

test("without a package there is nothing to offer, and no other file can be fetched", async () => {
  expect(await releaseOf("stable")).toEqual({ available: false, release: null });
  expect((await server.app.request("/api/android/download")).status).toBe(404);
  publish("secret.txt", "secret");
  // The first exists but is no package, the second leads out of the folder, and the third has a
  // fitting name but was never published.
  for (const name of ["secret.txt", "..%2Frecords.db", "x-1.0.0.apk"]) {
    expect([name, (await server.app.request(`/download/${name}`)).status]).toEqual([name, 404]);
  }
});
