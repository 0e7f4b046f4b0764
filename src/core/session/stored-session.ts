import type { User } from "common/account";

const TOKEN = "token";
const USER = "auth_user_cache";

/** Where the session lies: a remembered one outlives the browser, any other ends with the tab. */
export const sessionStorageInUse = () => (localStorage.getItem(TOKEN) ? localStorage : sessionStorage);

/** The user as last seen, so that the first render need not wait for the server. */
export function storedUser(): User | null {
  const storage = sessionStorageInUse();
  if (!storage.getItem(TOKEN)) return null;
  try {
    const user = JSON.parse(storage.getItem(USER) ?? "null");
    return typeof user?.id === "number" && typeof user.username === "string" ? user : null;
  } catch {
    return null;
  }
}

export function storeUser(user: User, storage = sessionStorageInUse()) {
  try {
    storage.setItem(USER, JSON.stringify(user));
  } catch {
    // A full storage costs a slower start, not the sign-in.
    storage.removeItem(USER);
  }
}

export function storeToken(token: string, storage: Storage) {
  localStorage.removeItem(TOKEN);
  sessionStorage.removeItem(TOKEN);
  storage.setItem(TOKEN, token);
}

export function clearStoredSession() {
  for (const storage of [localStorage, sessionStorage]) {
    storage.removeItem(TOKEN);
    storage.removeItem(USER);
  }
}
