import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createCall, memoryStorage } from "../testing";
import { createPreferences } from "./preferences";
import { createPreferencesView } from "./view";

const settings = vi.hoisted(() => ({ get: vi.fn(), update: vi.fn(), remove: vi.fn() }));
vi.mock("../api", () => ({ api: { settings } }));

let storage: ReturnType<typeof memoryStorage>;
const localCopy = (userId = 7) => JSON.parse(storage.entries()[`prefs_cache:${userId}`] ?? "{}");

/** The next answer comes when the test gives it. */
function slowly(call: ReturnType<typeof vi.fn>) {
  const { promise, ...settled } = createCall<object>();
  call.mockReturnValueOnce(promise);
  return settled;
}

const settle = () => vi.advanceTimersByTimeAsync(0);
const sent = () => settings.update.mock.calls.map(([batch]) => batch);

beforeEach(() => {
  vi.useFakeTimers();
  storage = memoryStorage();
  vi.stubGlobal("localStorage", storage);
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("document", Object.assign(new EventTarget(), { hidden: false }));
  settings.get.mockReset().mockResolvedValue({});
  settings.update.mockReset().mockResolvedValue({});
  settings.remove.mockReset().mockResolvedValue({});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function signedIn(fromServer: object = {}) {
  settings.get.mockResolvedValueOnce(fromServer);
  const preferences = createPreferences(7, true);
  const disconnect = preferences.connect();
  await settle();
  return { preferences, disconnect };
}

it("sends a burst of changes as one batch with the latest values", async () => {
  const { preferences } = await signedIn();
  preferences.setPref("sidebarWidth", "200");
  await vi.advanceTimersByTimeAsync(500);
  preferences.setPrefs({ sidebarWidth: "240", matrixViewMode: "board" });
  await vi.advanceTimersByTimeAsync(799);
  expect(sent()).toEqual([]);
  expect(preferences.getState().syncState).toBe("saving");
  expect(localCopy()).toEqual({ sidebarWidth: "240", matrixViewMode: "board" });

  await vi.advanceTimersByTimeAsync(1);
  expect(sent()).toEqual([{ sidebarWidth: "240", matrixViewMode: "board" }]);
  expect(preferences.getState().syncState).toBe("saved");

  preferences.setPrefImmediately("sidebarWidth", "250");
  expect(sent()).toHaveLength(2);
});

it("sends at once what was changed just before a phone hides the page", async () => {
  const { preferences } = await signedIn();
  preferences.setPref("matrixViewMode", "board");
  Object.assign(document, { hidden: true });
  document.dispatchEvent(new Event("visibilitychange"));
  expect(sent()).toEqual([{ matrixViewMode: "board" }]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent()).toHaveLength(1);
});

it("lays changes that a slow load cannot know over its answer", async () => {
  const { preferences } = await signedIn();
  const update = slowly(settings.update);
  preferences.setPrefImmediately("onItsWay", "new");
  preferences.setPref("queued", "new");
  const load = slowly(settings.get);
  preferences.reload();
  preferences.setPrefImmediately("sentMeanwhile", "new");
  preferences.deletePref("deleted");
  await settle();
  load.answer({ onItsWay: "old", queued: "old", sentMeanwhile: "old", deleted: "old", other: "server" });
  await settle();

  const expected = { onItsWay: "new", queued: "new", sentMeanwhile: "new", other: "server" };
  expect(preferences.getState().preferences).toEqual(expected);
  expect(localCopy()).toEqual(expected);
  update.answer({});
});

it("takes the server's texts as they are, and the local copy when there is no answer", async () => {
  storage.setItem("prefs_cache:7", '{"sidebarWidth":"300","old":"1"}');
  settings.get.mockRejectedValueOnce(new Error("offline"));
  const preferences = createPreferences(7, true);
  preferences.connect();
  expect(preferences.getState()).toMatchObject({ loading: true, preferences: { old: "1" } });
  await settle();
  const afterFailure = preferences.getState();
  expect(afterFailure).toMatchObject({ loading: false, loadedFromServer: false, preferences: { old: "1" } });

  settings.get.mockResolvedValueOnce({ sidebarWidth: "180", count: 3, flag: true });
  await preferences.reload();
  expect(preferences.getState()).toMatchObject({ loadedFromServer: true });
  expect(preferences.getState().preferences).toEqual({ sidebarWidth: "180" });
});

it("keeps what could not be sent for the next occasion, without going back to older values", async () => {
  const { preferences } = await signedIn();
  const first = slowly(settings.update);
  preferences.setPrefImmediately("width", "1");
  preferences.setPrefImmediately("width", "2");
  preferences.setPrefImmediately("view", "list");
  await settle();
  first.fail();
  await settle();
  expect(preferences.getState().syncState).toBe("saved");

  settings.update.mockRejectedValueOnce(new Error("offline"));
  preferences.setPrefImmediately("mode", "dark");
  await settle();
  expect(preferences.getState().syncState).toBe("error");
  const leaving = new Event("beforeunload", { cancelable: true });
  window.dispatchEvent(leaving);
  expect(leaving.defaultPrevented).toBe(true);

  settings.update.mockClear();
  window.dispatchEvent(new Event("online"));
  await settle();
  window.dispatchEvent(new Event("online"));
  expect(sent()).toEqual([{ mode: "dark" }]);
  expect(preferences.getState().syncState).toBe("saved");
});

it("sends one batch at a time, so that the server ends with the latest value", async () => {
  const { preferences } = await signedIn();
  const first = slowly(settings.update);
  const second = slowly(settings.update);
  preferences.setPrefImmediately("width", "1");
  preferences.setPrefImmediately("width", "2");
  await vi.advanceTimersByTimeAsync(5000);
  expect([sent(), preferences.getState().syncState]).toEqual([[{ width: "1" }], "saving"]);

  first.answer({});
  await settle();
  expect([sent(), preferences.getState().syncState]).toEqual([[{ width: "1" }, { width: "2" }], "saving"]);
  preferences.deletePref("width");
  expect(settings.remove).not.toHaveBeenCalled();
  second.answer({});
  await settle();
  expect([settings.remove.mock.calls, preferences.getState().syncState]).toEqual([[["width"]], "saved"]);
});

it("loads again until it succeeds, and lets no list made without the stored one replace that", async () => {
  storage.setItem("prefs_cache:7", JSON.stringify({ known: "[1]" }));
  settings.get.mockRejectedValue(new Error("offline"));
  const preferences = createPreferences(7, true);
  preferences.connect();
  await settle();
  preferences.setPrefs({ mobileBottomNavKeys: '["agent"]', known: "[1,2]", fresh: "[3]", themeMode: "dark" });
  await vi.advanceTimersByTimeAsync(60_000);
  expect([sent(), preferences.getState().syncState]).toEqual([[{ themeMode: "dark" }], "error"]);

  const stored = { mobileBottomNavKeys: '["mail"]', known: "[1]", themeMode: "dark" };
  settings.get.mockResolvedValue(stored);
  await vi.advanceTimersByTimeAsync(16_000);
  expect(sent().slice(1)).toEqual([{ known: "[1,2]", fresh: "[3]" }]);
  expect(preferences.getState()).toMatchObject({
    loadedFromServer: true,
    syncState: "saved",
    preferences: { ...stored, known: "[1,2]", fresh: "[3]" },
  });
  expect(vi.getTimerCount()).toBe(0);
});

it("makes a change of a list on what another device has stored meanwhile", async () => {
  const { preferences } = await signedIn({ hidden: '["mail"]' });
  const hide = (module: string) =>
    preferences.editPrefs((read) => ({ hidden: JSON.stringify([...JSON.parse(read("hidden")), module]) }));
  const hidden = () => JSON.parse(preferences.getPref("hidden"));
  hide("habits");
  hide("notes");
  expect(hidden()).toEqual(["mail", "habits", "notes"]);

  // Without an answer they wait.
  settings.get.mockRejectedValueOnce(new Error("offline"));
  await vi.advanceTimersByTimeAsync(800);
  expect([sent(), preferences.getState().syncState]).toEqual([[], "error"]);

  settings.get.mockResolvedValue({ hidden: '["mail","reading"]' });
  await preferences.reload();
  expect(hidden()).toEqual(["mail", "reading", "habits", "notes"]);
  await vi.advanceTimersByTimeAsync(800);
  expect(sent()).toEqual([{ hidden: '["mail","reading","habits","notes"]' }]);
  expect([hidden().length, preferences.getState().syncState]).toEqual([4, "saved"]);
});

it.each([
  ["is refused", true, false],
  ["arrives, but its answer is lost", true, true],
  ["is answered", false, true],
])("a change of a list joins the one before it, whose update %s", async (_what, fails, arrives) => {
  const server = { order: "abc" };
  settings.get.mockImplementation(async () => ({ ...server }));
  const { preferences } = await signedIn(server);
  /** Made a second time, it would move another one. */
  const moveFirstBehind = (sign: string) =>
    preferences.editPrefs((read) => {
      const [first = "", ...rest] = read("order");
      return { order: rest.join("").replace(sign, sign + first) };
    });
  const update = slowly(settings.update);
  moveFirstBehind("b");
  await vi.advanceTimersByTimeAsync(800);
  expect(sent()).toEqual([{ order: "bac" }]);
  moveFirstBehind("c");
  if (arrives) server.order = "bac";
  await preferences.reload();
  if (fails) update.fail();
  else update.answer({});
  await vi.advanceTimersByTimeAsync(800);
  expect([preferences.getPref("order"), sent().at(-1)]).toEqual(["acb", { order: "acb" }]);
  expect(preferences.getState().syncState).toBe("saved");
});

it("sends lists as they are shown when the page goes, whatever is still under way", async () => {
  const { preferences } = await signedIn({ hidden: '["mail"]' });
  const hide = (module: string) =>
    preferences.editPrefs((read) => ({ hidden: JSON.stringify([...JSON.parse(read("hidden")), module]) }));
  const leave = () => void window.dispatchEvent(new Event("pagehide"));
  hide("habits");
  leave();
  expect(sent()).toEqual([{ hidden: '["mail","habits"]' }]);

  // The page lives on.
  settings.get.mockResolvedValue({ hidden: '["mail","habits"]' });
  await vi.advanceTimersByTimeAsync(800);
  expect([sent().length, preferences.getState().syncState]).toEqual([1, "saved"]);

  slowly(settings.get);
  hide("reading");
  preferences.setPref("themeMode", "dark");
  await vi.advanceTimersByTimeAsync(800);
  preferences.setPref("matrixViewMode", "board");
  leave();
  expect(sent().slice(1)).toEqual([
    { hidden: '["mail","habits","reading"]', themeMode: "dark", matrixViewMode: "board" },
  ]);
});

it("sends nothing for a user who has left", async () => {
  const { preferences, disconnect } = await signedIn();
  const late = slowly(settings.get);
  preferences.reload();
  preferences.setPref("sidebarWidth", "200");
  disconnect?.();
  preferences.setPref("afterwards", "1");
  late.answer({ sidebarWidth: "160" });
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent()).toEqual([]);
  expect(localCopy()).toEqual({ sidebarWidth: "200", afterwards: "1" });

  const nobody = createPreferences(null, false);
  nobody.connect();
  nobody.setPref("themeMode", "dark");
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent()).toEqual([]);
});

it.each([
  ["a stored empty text", "todoSortBy", undefined, ""],
  ["the local copy of another tab", "fromAnotherTab", "fallback", "here"],
  ["the caller's fallback", "themeMode", "", ""],
  ["the table", "darkMode", undefined, "false"],
  ["nothing", "unheardOf", undefined, ""],
])("reads a preference from %s", async (_source, key, fallback, expected) => {
  const { preferences } = await signedIn({ todoSortBy: "" });
  storage.setItem("prefs_cache:7", '{"fromAnotherTab":"here"}');
  expect(preferences.getPref(key, fallback)).toBe(expected);
});

it("shows a component a new view only when something that it read has changed", async () => {
  const { preferences } = await signedIn({ sidebarWidth: "160", matrixViewMode: "matrix" });
  const current = createPreferencesView(preferences);
  const view = current();
  expect(view.getPref("sidebarWidth")).toBe("160");

  preferences.setPref("matrixViewMode", "board");
  expect(current()).toBe(view);
  preferences.setPref("sidebarWidth", "200");
  expect(current()).not.toBe(view);
  expect(current().getPref("sidebarWidth")).toBe("200");
});
