/*
 * Tests the usage tracker and the mapping from paths to modules with a fake clock and without a
 * browser. Plain event targets take the place of `window`, `document` and frames, and the API is
 * mocked, so a test acts by sending events or moving time and then reads the posted batches. Each
 * test starts with a fresh tracker that has already received its settings.
 */
import { setMaxListeners } from "node:events";
import type { UsageEvent } from "common/usage";
import { SETTINGS_CHANGED } from "common/usage";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { memoryStorage } from "@/core/testing";
import { moduleForPath } from "./moduleForPath";
import { createUsageTracker } from "./tracker";

/**
 * `vi.mock` is moved above the imports, so the mocks it hands out must be hoisted as well.
 */
const server = vi.hoisted(() => ({ request: vi.fn(), authorizedFetch: vi.fn() }));
vi.mock("@/core/api", () => server);

// One signal ends all the listeners of a tracker. Node, unlike a browser, takes more than ten for a leak.
setMaxListeners(40);

interface Batch {
  generation: number;
  events: UsageEvent[];
}

let page: EventTarget;
let frames: { contentDocument: object | null; contentWindow: EventTarget }[];
let tracker: ReturnType<typeof createUsageTracker>;
let settings: object;

const sent = (): Batch[] => server.authorizedFetch.mock.calls.map(([, { body }]) => JSON.parse(body));
const eventsOf = (action: string) =>
  sent()
    .flatMap(({ events }) => events)
    .filter((event) => event.action === action);
const answer = (ok = true) => ({ ok, json: async () => ({ settings }) });
/**
 * The async variant lets promises settle between timers, so the tracker's requests get their
 * answers on the way.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const touch = () => page.dispatchEvent(new Event("pointermove"));

beforeEach(async () => {
  vi.useFakeTimers();
  settings = { enabled: true, generation: 3 };
  page = new EventTarget();
  frames = [];
  // The globals must stand before the tracker is created, as it reads `document` and adds its
  // listeners right away.
  vi.stubGlobal("window", page);
  vi.stubGlobal("localStorage", memoryStorage());
  vi.stubGlobal(
    "document",
    Object.assign(new EventTarget(), {
      visibilityState: "visible",
      hasFocus: () => true,
      querySelectorAll: () => frames,
    }),
  );
  // Reads `settings` at the time of the call, so a test can assign new ones halfway.
  server.request.mockReset().mockImplementation(async () => settings);
  server.authorizedFetch.mockReset().mockImplementation(async () => answer());
  tracker = createUsageTracker({ userId: 7, token: "t", initialModule: "todos" });
  // No time passes, but the first settings arrive and recording begins.
  await pass(0);
});
afterEach(() => {
  // Comes before the real timers return, because the tracker's intervals belong to the fake clock.
  tracker.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("counts use until a minute after the last input, each module for itself", async () => {
  await pass(20);
  tracker.setModule("notes");
  await pass(20 * 60);
  const secondsIn = (module: string) =>
    eventsOf("active")
      .filter((event) => event.module === module)
      .reduce((sum, { duration_seconds = 0 }) => sum + duration_seconds, 0);
  expect([secondsIn("todos"), secondsIn("notes")]).toEqual([20, 60]);
  expect(eventsOf("view").map(({ module }) => module)).toEqual(["todos", "notes"]);

  // The device slept for an hour: its clock goes on, its timers do not.
  vi.setSystemTime(Date.now() + 3_600_000);
  touch();
  await pass(30);
  // The gap of over an hour is dropped at the touch. Heartbeats 10 s and 25 s later add 10 + 15 to
  // the 60, which makes 85.
  expect(secondsIn("notes")).toBeGreaterThanOrEqual(75);
  expect(secondsIn("notes")).toBeLessThanOrEqual(90);
});

it("counts what is done in a frame of ours, also after that has loaded anew", async () => {
  const foreign = { contentDocument: null, contentWindow: new EventTarget() };
  const frame = { contentDocument: {}, contentWindow: new EventTarget() };
  frames = [foreign, frame];
  for (let minute = 0; minute < 4; minute++) {
    // A load gives the frame a new document. Were it missed, the last input heard would be the one
    // at 90 s and counting would end at 150 s.
    if (minute === 2) Object.assign(frame, { contentDocument: {}, contentWindow: new EventTarget() });
    await pass(30);
    frame.contentWindow.dispatchEvent(new Event("keydown"));
    await pass(30);
  }
  const seconds = eventsOf("active").reduce((sum, { duration_seconds = 0 }) => sum + duration_seconds, 0);
  // Of the 240 s, a last stretch of up to 15 s may still be unsent.
  expect(seconds).toBeGreaterThan(220);
});

it("sends a failed batch once more, with the same ids, and then gives it up", async () => {
  server.authorizedFetch.mockImplementation(async () => answer(false));
  // Takes in the sends at 5 s and 10 s but ends before the first heartbeat at 15 s, so both
  // batches hold just the opening view.
  await pass(14);
  const ids = sent().map(({ events }) => events.map(({ id }) => id));
  expect(ids).toHaveLength(2);
  expect(ids[0]).toEqual(ids[1]);
});

it.each([
  ["the server answers with a new one", () => {}],
  ["this tab changed the settings", () => page.dispatchEvent(new Event(SETTINGS_CHANGED))],
  [
    "another tab changed them",
    () => page.dispatchEvent(Object.assign(new Event("storage"), { key: "brenlow:usage-settings-revision" })),
  ],
])("never sends events of an old generation when %s", async (_when, announce) => {
  // The opening view leaves at 5 s. What the change of module records at 6 s is still queued at 9
  // s, when the generation changes, and must not go out under the new number.
  await pass(6);
  tracker.setModule("notes");
  await pass(3);
  settings = { enabled: true, generation: 4 };
  const changed = new Date().toISOString();
  announce();
  await pass(40);
  const late = sent().filter(({ generation }) => generation === 4);
  expect(late.length).toBeGreaterThan(0);
  // ISO strings in UTC sort as text in the order of time.
  expect(late.flatMap(({ events }) => events).filter((event) => event.occurred_at < changed)).toEqual([]);
});

it.each([
  ["is off", async () => ({ enabled: false, generation: 3 })],
  ["cannot be read", async () => Promise.reject(new Error("offline"))],
])("records nothing while the setting %s", async (_why, read) => {
  server.request.mockImplementation(read);
  page.dispatchEvent(new Event(SETTINGS_CHANGED));
  await pass(0);
  // The opening view was still queued and went with the reset, so it cannot arrive later and upset
  // the count.
  const before = sent().length;
  tracker.setModule("notes");
  await pass(50);
  expect(sent()).toHaveLength(before);
});

// `/constructor` guards the own-property check: a plain lookup would find what the table inherits
// from `Object`.
it.each([
  ["/matrix", "todos"],
  ["/ai", "agent"],
  ["/reading/books/3", "reading"],
  ["/integrations", "settings"],
  ["/admin/users", "admin"],
  ["/admin/usage/x", undefined],
  ["/usage-insights", undefined],
  ["/", undefined],
  ["/constructor", "other"],
])("the page %s counts as %s", (path, module) => {
  expect(moduleForPath(path)).toBe(module);
});
