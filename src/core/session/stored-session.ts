import type { User } from "common/account";
import { isRecord } from "common/json";
import { type BrowserStore, localStore, sessionStore } from "../storage";

const TOKEN = "token";
const USER = "auth_user_cache";

/** Where the session lies: a remembered one outlives the browser, any other ends with the tab. */
export const sessionStorageInUse = () => (localStore.read(TOKEN) ? localStore : sessionStore);

const isUser = (value: unknown): value is User =>
  isRecord(value) && typeof value.id === "number" && typeof value.username === "string";

/** The user as last seen, so that the first render need not wait for the server. */
export function storedUser(): User | null {
  const storage = sessionStorageInUse();
  return storage.read(TOKEN) ? storage.readJson(USER, isUser) : null;
}

export function storeUser(user: User) {
  const storage = sessionStorageInUse();
  // A full storage costs a slower start, not the sign-in.
  if (!storage.writeJson(USER, user)) storage.remove(USER);
}

function clear(storage: BrowserStore) {
  storage.remove(TOKEN);
  storage.remove(USER);
}

export function clearStoredSession() {
  clear(localStore);
  clear(sessionStore);
}

/**
 * Replaces whatever session is stored. The token is written over the old one: other tabs would take its absence for
 * the end of theirs. With no room to remember the session, it lasts as long as the tab.
 */
export function storeSession(token: string, user: User | null, storage: BrowserStore) {
  // Those tabs look for the user beside the token, and must not find the one before.
  storage.remove(USER);
  if (!storage.write(TOKEN, token)) {
    clear(storage);
    if (storage === localStore) return storeSession(token, user, sessionStore);
    throw new Error("浏览器无法保存登录状态，请清理本站的存储空间后重新登录");
  }
  clear(storage === localStore ? sessionStore : localStore);
  if (user) storeUser(user);
}

/** A remembered sign-in of another tab hides this tab's own, which must not come back when that one ends. */
export function dropHiddenSession() {
  if (localStore.read(TOKEN)) clear(sessionStore);
}
