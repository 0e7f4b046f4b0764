import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createCall, memoryStorage } from "../testing";
import { createSession } from "./session";

const auth = vi.hoisted(() => ({
  me: vi.fn(),
  login: vi.fn(),
  register: vi.fn(),
  logout: vi.fn(),
  changePassword: vi.fn(),
}));
vi.mock("../api", () => ({
  api: { auth },
  renewToken: (work: () => Promise<void>) => work(),
  getAuthToken: () => localStorage.getItem("token") || sessionStorage.getItem("token") || null,
}));

const mei = { id: 7, username: "mei" };
const remembered = (user: unknown = mei) => ({ token: "old", auth_user_cache: JSON.stringify(user) });

let local: ReturnType<typeof memoryStorage>;
let tab: ReturnType<typeof memoryStorage>;

function browser(localEntries: Record<string, string> = {}, tabEntries: Record<string, string> = {}) {
  local = memoryStorage(localEntries);
  tab = memoryStorage(tabEntries);
  vi.stubGlobal("localStorage", local);
  vi.stubGlobal("sessionStorage", tab);
}

beforeEach(() => {
  browser();
  auth.me.mockReset().mockResolvedValue({ user: mei });
  auth.login.mockReset().mockResolvedValue({ token: "new", user: mei });
  auth.register.mockReset().mockResolvedValue({ token: "new", user: mei });
  auth.logout.mockReset().mockResolvedValue({});
  auth.changePassword.mockReset().mockResolvedValue({ token: "newer" });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const NEW = { token: "new", auth_user_cache: JSON.stringify(mei) };

it("keeps a session in one storage alone, also when the password changes", async () => {
  browser(remembered());
  const session = createSession();
  await session.login("mei", "secret", false);
  expect([local.entries(), tab.entries()]).toEqual([{}, NEW]);
  await session.updatePassword("secret", "better secret");
  expect([local.entries(), tab.entries()]).toEqual([{}, { ...NEW, token: "newer" }]);

  await session.login("mei", "secret");
  expect([local.entries(), tab.entries()]).toEqual([NEW, {}]);
  await session.updatePassword("secret", "better secret");
  expect([local.entries(), tab.entries()]).toEqual([{ ...NEW, token: "newer" }, {}]);
  expect(session.getState()).toMatchObject({ user: mei, token: "newer", sessionVerified: true });
});

it.each([
  ["an answer", (check: ReturnType<typeof createCall>) => check.answer({ user: mei })],
  ["a refusal", (check: ReturnType<typeof createCall>) => check.fail()],
])("%s for the user before leaves alone whom another tab has just signed in", async (_, end) => {
  browser(remembered());
  const check = createCall();
  auth.me.mockReturnValue(check.promise);
  const verified = createSession().verify();
  const theirs = { token: "theirs", auth_user_cache: JSON.stringify({ id: 8, username: "lan" }) };
  for (const [key, value] of Object.entries(theirs)) localStorage.setItem(key, value);
  end(check);
  await verified;
  expect(local.entries()).toEqual(theirs);
});

it.each<[string, Record<string, string>, Record<string, string>, boolean]>([
  ["a remembered session", remembered(), {}, true],
  ["a session of this tab", {}, remembered(), true],
  ["a record with a text id", remembered({ ...mei, id: "7" }), {}, false],
  ["a broken record", { token: "old", auth_user_cache: "{" }, {}, false],
  ["a record beside no token", { auth_user_cache: JSON.stringify(mei) }, { token: "old" }, false],
])("starts from %s", (_what, localEntries, tabEntries, known) => {
  browser(localEntries, tabEntries);
  const expected = { user: known ? mei : null, token: "old", loading: !known, sessionVerified: false };
  expect(createSession().getState()).toEqual(expected);
});

it("ends signed out when the server does not confirm the session", async () => {
  browser(remembered());
  auth.me.mockRejectedValue(new Error("offline"));
  const session = createSession();
  await session.verify();
  expect(session.getState()).toEqual({ user: null, token: null, loading: false, sessionVerified: false });
  expect(local.entries()).toEqual({});
});

it("keeps a new sign-in when the check of the earlier session fails late", async () => {
  const { promise, fail } = createCall();
  auth.me.mockReturnValue(promise);
  const session = createSession();
  session.verify();
  const signingIn = session.login("mei", "secret");
  fail();
  await signingIn;
  expect(session.getState()).toMatchObject({ user: mei, token: "new" });
  expect(local.entries()).toEqual(NEW);
});

it("keeps another tab's sign-in when its own check fails late", async () => {
  const { promise, fail } = createCall();
  auth.me.mockReturnValue(promise);
  const session = createSession();
  const check = session.verify();
  for (const [key, value] of Object.entries(NEW)) local.setItem(key, value);
  session.followStorage();
  const signedIn = { user: mei, token: "new", loading: false, sessionVerified: true };
  expect(session.getState()).toEqual(signedIn);
  fail();
  await check;
  expect(session.getState()).toEqual(signedIn);
  expect(local.entries()).toEqual(NEW);
});

it("stays signed out when the check of the session answers afterwards", async () => {
  browser(remembered());
  const { promise, answer } = createCall();
  auth.me.mockReturnValue(promise);
  const session = createSession();
  const check = session.verify();
  session.logout();
  answer({ user: mei });
  await check;
  expect(session.getState()).toEqual({ user: null, token: null, loading: false, sessionVerified: false });
});

it("tells the server of a sign-out while the token is still there", () => {
  browser(remembered());
  let tokenAtNotice: string | null = null;
  auth.logout.mockImplementation(async () => {
    tokenAtNotice = local.getItem("token");
  });
  createSession().logout();
  expect(tokenAtNotice).toBe("old");
  expect(local.entries()).toEqual({});
});

it("follows another tab", () => {
  browser(remembered());
  const session = createSession();
  local.setItem("token", "changed password");
  session.followStorage();
  expect(session.getState()).toMatchObject({ user: mei, token: "changed password" });

  const reload = vi.fn();
  vi.stubGlobal("location", { reload });
  local.setItem("token", "somebody else");
  local.setItem("auth_user_cache", JSON.stringify({ id: 8, username: "bo" }));
  session.followStorage();
  expect(reload).toHaveBeenCalledOnce();

  local.removeItem("token");
  session.followStorage();
  expect(session.getState()).toMatchObject({ user: null, token: null });
});

it("never shows another tab a storage without its session, while a new one takes its place", async () => {
  browser(remembered());
  const session = createSession();
  const other = createSession(() => true);
  const tokens: (string | null)[] = [];
  other.subscribe(({ token }) => tokens.push(token));
  const { setItem, removeItem } = local;
  local.setItem = (key, value) => {
    setItem(key, value);
    other.followStorage();
  };
  local.removeItem = (key) => {
    removeItem(key);
    other.followStorage();
  };
  await session.updatePassword("secret", "better secret");
  await session.login("mei", "better secret");
  expect(tokens).toEqual(["newer", "new"]);
});

it("keeps the page of a user with unsaved text when the session ends, for nobody but them", async () => {
  const reload = vi.fn();
  vi.stubGlobal("location", { reload });
  let isUnsaved = false;
  const start = () => {
    browser(remembered());
    return createSession(() => isUnsaved);
  };
  expect(start().interrupt()).toBe(false);
  isUnsaved = true;

  const session = start();
  local.removeItem("token");
  session.followStorage();
  expect(session.getState()).toMatchObject({ user: mei, token: null, isInterrupted: true });
  isUnsaved = false;
  expect(session.interrupt()).toBe(true);
  await session.login("mei", "secret");
  expect(session.getState()).toMatchObject({ user: mei, token: "new", isInterrupted: undefined });

  isUnsaved = true;
  session.interrupt();
  session.logout();
  expect(session.getState()).toMatchObject({ user: null, isInterrupted: undefined });

  // Their session may have ended before, or the other sign-in takes its place.
  for (const hasEnded of [true, false]) {
    const left = start();
    if (hasEnded) left.interrupt();
    local.setItem("token", "somebody else");
    local.setItem("auth_user_cache", JSON.stringify({ id: 8, username: "bo" }));
    left.followStorage();
    expect(left.getState().user).toBeNull();
  }
  expect(reload).toHaveBeenCalledTimes(2);

  auth.me.mockRejectedValue(new Error("请求超时，请检查网络后重试"));
  const unchecked = start();
  await unchecked.verify();
  expect(unchecked.getState()).toMatchObject({ user: mei, token: null, isInterrupted: true });
});

it.each(["hears of it", "is loaded afterwards"])(
  "does not fall back to its own earlier account after another tab's sign-in and sign-out, when it %s",
  (when) => {
    vi.stubGlobal("location", { reload: vi.fn() });
    browser({}, remembered());
    const before = createSession();
    local.setItem("token", "somebody else");
    local.setItem("auth_user_cache", JSON.stringify({ id: 8, username: "bo" }));
    if (when === "hears of it") before.followStorage();
    const session = when === "hears of it" ? before : createSession();

    local.removeItem("token");
    session.followStorage();
    expect(session.getState()).toMatchObject({ user: null, token: null });
    expect(tab.entries()).toEqual({});
  },
);

it("signs in for this tab when the local storage is full, and says so when there is no room at all", async () => {
  const refuse = () => {
    throw new DOMException("Setting the value exceeded the quota.", "QuotaExceededError");
  };
  local.setItem = refuse;
  const session = createSession();
  await session.login("mei", "secret");
  expect([session.getState().user, tab.entries()]).toEqual([mei, NEW]);

  session.logout();
  tab.setItem = refuse;
  await expect(session.login("mei", "secret")).rejects.toThrow("浏览器无法保存登录状态");
  expect(session.getState().user).toBeNull();
});
