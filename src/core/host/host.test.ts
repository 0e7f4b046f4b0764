/*
 * Loads the host module under faked addresses and shells, then checks the flags and addresses it
 * derives. These are constants computed on import, so each case stubs the globals first and
 * imports afterwards.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";

beforeEach(() => {
  // Without this, the next import would return the cached module with the constants of the case
  // before.
  vi.resetModules();
  vi.stubEnv("VITE_PUBLIC_ORIGIN", "https://work.example/");
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

type Shell = "browser" | "desktop" | "mobile";

/** Loads the flags afresh, as a page at that address in that shell would. */
function openPage(address: string, shell: Shell = "browser") {
  vi.stubGlobal("location", new URL(address));
  vi.stubGlobal("window", shell === "desktop" ? { desktopBridge: {} } : {});
  // Capacitor keeps its instance on the global object, so one from an earlier case must not carry
  // over. It takes a global androidBridge as the sign of Android.
  vi.stubGlobal("Capacitor", undefined);
  if (shell === "mobile") vi.stubGlobal("androidBridge", {});
  return import(".");
}

// A file page has no hostname, so it is neither remote nor local. A mobile page on port 59602
// keeps its own origin, while one on localhost without that port gets the public origin.
it.each<[Shell, string, string, string, string[]]>([
  ["browser", "https://work.example/", "/api", "/x", []],
  ["browser", "http://localhost:3001/", "/api", "/x", []],
  ["desktop", "https://work.example/", "/api", "/x", ["IS_DESKTOP_SHELL", "IS_DESKTOP_REMOTE"]],
  [
    "desktop",
    "http://127.0.0.1:5000/",
    "http://127.0.0.1:3001/api",
    "/x",
    ["IS_DESKTOP_SHELL", "IS_LOCAL_BACKEND"],
  ],
  ["desktop", "file:///app/index.html", "/api", "/x", ["IS_DESKTOP_SHELL"]],
  ["mobile", "https://localhost/", "https://work.example/api", "https://work.example/x", ["IS_NATIVE_APP"]],
  [
    "mobile",
    "http://127.0.0.1:59602/",
    "http://127.0.0.1:59602/api",
    "http://127.0.0.1:59602/x",
    ["IS_NATIVE_APP"],
  ],
])("in the %s at %s the API stands at %s", async (shell, address, apiBase, url, flags) => {
  const host = await openPage(address, shell);
  expect(host.API_BASE).toBe(apiBase);
  expect([host.appUrl("x"), host.appUrl("/x")]).toEqual([url, url]);
  const { IS_NATIVE_APP, IS_DESKTOP_SHELL, IS_DESKTOP_REMOTE, IS_LOCAL_BACKEND } = host;
  const set = Object.entries({ IS_NATIVE_APP, IS_DESKTOP_SHELL, IS_DESKTOP_REMOTE, IS_LOCAL_BACKEND });
  // The names come in the order of the literal above, so the expected lists must keep it.
  expect(set.filter(([, value]) => value).map(([name]) => name)).toEqual(flags);
});

// The preview switch counts only in the query of a local page; after the # it belongs to the hash.
it.each([
  ["https://admin.work.example/", true],
  ["http://admin.localhost:3001/", true],
  ["http://localhost:3001/?admin-preview", true],
  ["http://127.0.0.1:3001/?admin-preview=1#/login", true],
  ["http://127.0.0.1:3001/#/login?admin-preview", false],
  ["https://work.example/?admin-preview", false],
])("%s is the administration console: %s", async (address, expected) => {
  expect((await openPage(address)).IS_ADMIN_HOST).toBe(expected);
});
