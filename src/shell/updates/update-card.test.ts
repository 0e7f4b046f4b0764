/*
 * Runs the update card against a faked desktop bridge, without a browser. Each test opens a fresh
 * shell, plays its announcements or answers, and reads the store's state.
 */
import { afterEach, expect, test, vi } from "vitest";

afterEach(() => {
  vi.unstubAllGlobals();
});

/** A desktop shell that shows the hosted site. */
async function openShell() {
  // The modules are loaded anew after the globals are stubbed, as constants such as
  // `IS_DESKTOP_REMOTE` are settled on loading.
  vi.resetModules();
  const bridge = { checkUpdate: vi.fn(), openFullInstaller: vi.fn(), onUpdateAvailable: vi.fn() };
  vi.stubGlobal("window", Object.assign(new EventTarget(), { desktopBridge: bridge }));
  vi.stubGlobal("document", { querySelectorAll: () => [] });
  vi.stubGlobal("location", new URL("https://work.example/"));
  const card = (await import("./update-card")).createUpdateCard();
  card.connect();
  // The listener that `connect` handed to the bridge; calling it plays the shell.
  return { bridge, card, announce: bridge.onUpdateAvailable.mock.calls[0]?.[0] };
}

const core = { requiresReinstall: true, targetShellVersion: "3.2.0" };

test("of the shell's announcements only a new core counts, and it does not open the card", async () => {
  const { card, announce } = await openShell();
  // This one has no new core and the next one no version of it, so neither counts.
  announce({ version: "13.29.0" });
  announce({ requiresReinstall: true });
  expect(card.getState().info).toBeUndefined();
  announce({ ...core, ready: true, size: 1.5 * 2 ** 20 });
  const progress = { progress: 100, message: "轻量更新已准备好 · 1.5 MB" };
  expect(card.getState()).toMatchObject({ info: core, open: false, progress });
});

test("a new core waits for unsaved work, can be tried again, and keeps the card once it installs", async () => {
  const { bridge, card } = await openShell();
  bridge.checkUpdate.mockResolvedValue({ ...core, hasUpdate: true, shellVersion: "3.1.4" });
  await window.__checkForUpdates?.();
  expect(card.getState()).toMatchObject({ open: true, info: { currentVersion: "3.1.4", version: "3.2.0" } });

  // Plays a page with unsaved text. It objects once, so the later attempts get through.
  window.addEventListener("beforeunload", (event) => event.preventDefault(), { once: true });
  await card.install();
  expect(card.getState().errorText).toContain("未保存");
  expect(bridge.openFullInstaller).not.toHaveBeenCalled();

  // An answer without `success` counts as a failure, even though nothing was thrown.
  bridge.openFullInstaller.mockResolvedValueOnce({}).mockResolvedValueOnce({ success: true });
  await card.install();
  expect(card.getState()).toMatchObject({ result: "error", errorText: "核心升级失败", applying: false });
  await card.install();
  // Has no effect, because `applying` stays true after a success.
  card.close();
  expect(card.getState()).toMatchObject({ result: "success", applying: true, open: true });
});
