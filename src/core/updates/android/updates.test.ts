/*
 * Runs the update flow against a mocked plugin and a stubbed fetch, from the check through the
 * offer to the installer. Each test loads the modules anew, because the last check, the dismissed
 * version and the running work live in module variables and would otherwise leak from one test
 * into the next.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall } from "../../testing";

/**
 * The mock factory is moved above the imports, so the object it uses has to be hoisted too.
 */
const plugin = vi.hoisted(() => ({
  getAppInfo: vi.fn(),
  getUpdateState: vi.fn(),
  downloadUpdate: vi.fn(),
  installUpdate: vi.fn(),
}));
vi.mock("./plugin", () => ({ AndroidAppUpdates: plugin, isAndroidUpdatePluginAvailable: () => true }));

const packageName = "com.kelvadore.brenlow";
const app = { channel: "stable", version: "13.28.1", versionCode: 13_028_001, packageName };
const release = {
  version: "13.29.0",
  versionCode: 13_029_000,
  packageName,
  size: 1000,
  sha256: "ab".repeat(32),
  url: "/download/app.apk",
};
const server = vi.fn();
const publish = (answer: object) => server.mockImplementation(async () => Response.json(answer));

beforeEach(() => {
  vi.resetModules();
  // This also drops the implementations, so the answers of the server and the plugin have to be
  // set after it.
  vi.resetAllMocks();
  // The clock stands still unless a test advances it, which makes the pause between automatic
  // checks exact.
  vi.useFakeTimers();
  vi.stubGlobal("document", { querySelectorAll: () => [] });
  // A bare event target is enough to carry the state's change events and the beforeunload event
  // used below.
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("location", new URL("https://work.example/"));
  vi.stubGlobal("fetch", server);
  publish({ available: true, release });
  plugin.getAppInfo.mockResolvedValue(app);
  plugin.getUpdateState.mockResolvedValue({ ready: false });
  plugin.installUpdate.mockResolvedValue({ status: "installer-opened" });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Both modules are imported after the reset, so the state read here is the one that the update
 * code writes.
 */
const startApp = async () => ({ ...(await import("./updates")), ...(await import("./state")) });

// The second row publishes the installed version itself, and the third contradicts itself with a
// release that is not available. The first check has made an offer, so the test shows that it is
// withdrawn.
test.each([
  [{ available: false, release: null }, { kind: "unpublished" }],
  [
    { available: true, release: { ...release, ...app } },
    { kind: "latest", version: "13.28.1" },
  ],
  [
    { available: false, release },
    { kind: "error", message: "Android 更新信息不完整" },
  ],
])("an answer without a newer package takes the offer back: %#", async (answer, result) => {
  const { checkAndroidUpdate, getAndroidUpdateState } = await startApp();
  await checkAndroidUpdate();
  publish(answer);
  expect(await checkAndroidUpdate(true)).toEqual(result);
  expect(getAndroidUpdateState()).toMatchObject({ visible: false, release: undefined });
});

test("a closed offer comes back only when the user asks", async () => {
  const { checkAndroidUpdate, dismissAndroidUpdate, getAndroidUpdateState } = await startApp();
  // Two checks at once share one request.
  await Promise.all([checkAndroidUpdate(), checkAndroidUpdate()]);
  dismissAndroidUpdate();
  await checkAndroidUpdate();
  expect(server).toHaveBeenCalledTimes(1);
  // Exactly five minutes are no longer less than the limit, so the next automatic check asks the
  // server but keeps the closed offer hidden.
  vi.advanceTimersByTime(5 * 60_000);
  await checkAndroidUpdate();
  expect([server.mock.calls.length, getAndroidUpdateState().visible]).toEqual([2, false]);
  await checkAndroidUpdate(true);
  expect([server.mock.calls.length, getAndroidUpdateState().visible]).toEqual([3, true]);
});

test("only a verified package reaches the installer, and only when all work is saved", async () => {
  const updates = await startApp();
  const { downloadAndInstallAndroidUpdate: install, getAndroidUpdateState: state } = updates;
  await updates.checkAndroidUpdate();
  plugin.downloadUpdate.mockResolvedValueOnce({ ready: false });
  await install();
  expect(state()).toMatchObject({ status: "error", message: "安装包尚未完成校验", ready: false });

  const download = createCall();
  plugin.downloadUpdate.mockReturnValueOnce(download.promise);
  // The action starts within the first call, so the state is already downloading on the next line,
  // and the second call gets the same promise.
  const pressedTwice = Promise.all([install(), install()]);
  // All bytes have arrived, yet progress stops at 99 until the plugin confirms the package.
  updates.noteDownloadProgress({ received: 1000, total: 1000 });
  updates.dismissAndroidUpdate();
  expect(state()).toMatchObject({ status: "downloading", progress: 99, visible: true });

  // The user has begun to write meanwhile.
  window.addEventListener("beforeunload", (event) => event.preventDefault(), { once: true });
  // The check for unsaved work before the download has passed already; the one before the
  // installer now fails, and the package stays ready.
  download.answer({ ready: true });
  await pressedTwice;
  expect(state()).toMatchObject({ status: "error", message: expect.stringContaining("未保存"), ready: true });
  expect(plugin.installUpdate).not.toHaveBeenCalled();

  // The listener was good for one event, so this attempt passes and uses the package it has, which
  // keeps the downloads at two.
  await install();
  expect(state().status).toBe("installer");
  expect(plugin.downloadUpdate).toHaveBeenCalledTimes(2);
});
