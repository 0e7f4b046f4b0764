import type { User } from "common/account";
import { createStore } from "zustand/vanilla";
import { api, getAuthToken, renewToken } from "../api";
import { API_ORIGIN } from "../host";
import { type BrowserStore, localStore, sessionStore } from "../storage";
import {
  clearStoredSession,
  dropHiddenSession,
  sessionStorageInUse,
  storedUser,
  storeSession,
  storeUser,
} from "./stored-session";

export interface SessionState {
  user: User | null;
  token: string | null;
  /** The server is still being asked whether there is a session, and no user is known from before. */
  loading: boolean;
  /** The server has confirmed the session since the page was loaded. */
  sessionVerified: boolean;
  /** It ended under unsaved text. The user stays, and with them the page, until they sign in again or let it go. */
  isInterrupted?: boolean;
}

type Profile = Partial<Pick<User, "display_name" | "email" | "avatar">>;

const SIGNED_OUT = {
  user: null,
  token: null,
  loading: false,
  sessionVerified: false,
  isInterrupted: undefined,
};

/** The mail client's cookie goes only below its own pages. */
const renewMailSession = (token: string) =>
  fetch(`${API_ORIGIN}/ferrow/api/session`, {
    method: "POST",
    headers: { Authorization: `Bearer ${token}` },
    keepalive: true,
  });

/** The session of this page, without React: its state and all that changes it. */
export function createSession(hasUnsavedWork = () => false) {
  dropHiddenSession();
  const user = storedUser();
  const store = createStore<SessionState>(() => ({
    user,
    token: getAuthToken(),
    loading: !user,
    sessionVerified: false,
  }));
  let check: Promise<void> | undefined;

  async function askServer() {
    const { token } = store.getState();
    const answer = await api.auth.me().catch(() => undefined);
    const current = store.getState().token;
    // The answer says nothing about a session that has begun or ended meanwhile, here or in another tab, of which this
    // one may have yet to hear.
    if (current !== token || getAuthToken() !== token)
      store.setState({ loading: false, sessionVerified: current !== null });
    else if (answer) {
      storeUser(answer.user);
      store.setState({ user: answer.user, sessionVerified: true, loading: false });
    } else if (!interrupt()) {
      clearStoredSession();
      store.setState(SIGNED_OUT);
    }
  }

  async function open({ token, user }: { token: string; user: User }, storage: BrowserStore) {
    // A check of the earlier session that fails late would take the new one with it.
    await check;
    storeSession(token, user, storage);
    store.setState({ user, token, sessionVerified: true, isInterrupted: undefined });
  }

  /** Keeps a page whose session has ended for its unsaved text. False when it has nothing to lose. */
  function keepPage(): boolean {
    const { user, isInterrupted } = store.getState();
    if (isInterrupted) return true;
    if (!user || !hasUnsavedWork()) return false;
    store.setState({ token: null, sessionVerified: false, isInterrupted: true });
    return true;
  }

  /** For a session that the server has ended. False when the page has nothing to lose by it. */
  function interrupt(): boolean {
    const isKept = keepPage();
    if (isKept) clearStoredSession();
    return isKept;
  }

  return {
    interrupt,
    getState: store.getState,
    subscribe: store.subscribe,

    /** Asks the server once for each page load, however often it is called. */
    verify() {
      check ??= askServer();
      return check;
    },
    async login(username: string, password: string, remember = true) {
      const answer = await api.auth.login({ username, password, remember });
      await open(answer, remember ? localStore : sessionStore);
    },
    async adminLogin(username: string, password: string, remember = true) {
      const answer = await api.admin.login({ username, password, remember });
      await open(answer, remember ? localStore : sessionStore);
    },
    async register(username: string, email: string | undefined, password: string) {
      await open(await api.auth.register({ username, email: email ?? "", password }), localStore);
    },
    logout() {
      // Sent first: the request takes the token from the storage that is then cleared.
      api.auth.logout().catch(() => {});
      clearStoredSession();
      store.setState(SIGNED_OUT);
    },
    /** Follows a sign-in, sign-out or new password of another tab: the tabs share one storage. */
    followStorage() {
      dropHiddenSession();
      const token = getAuthToken();
      const user = storedUser();
      const before = store.getState();
      if (token === before.token) return;
      // Cleared here as well, the storage would lose what a third tab may have written since.
      if (!token) keepPage() || store.setState(SIGNED_OUT);
      // Every page still holds the records of the user before.
      else if (user && before.user && user.id !== before.user.id) {
        // The browser asks before it drops unsaved text, and nobody else may keep that.
        if (before.isInterrupted || hasUnsavedWork()) store.setState(SIGNED_OUT);
        location.reload();
      } else if (user)
        store.setState({ user, token, loading: false, sessionVerified: true, isInterrupted: undefined });
    },
    async updateProfile(profile: Profile) {
      const { user } = await api.auth.updateProfile(profile);
      storeUser(user);
      store.setState({ user });
    },
    updatePassword: (oldPassword: string, newPassword: string) =>
      renewToken(async () => {
        const { token } = await api.auth.changePassword({
          old_password: oldPassword,
          new_password: newPassword,
        });
        storeSession(token, store.getState().user, sessionStorageInUse());
        store.setState({ token });
        // Or a mail that is being written in another tab would be closed with the sign-in that ends.
        renewMailSession(token).catch(() => {});
      }),
  };
}

export type Session = ReturnType<typeof createSession>;
