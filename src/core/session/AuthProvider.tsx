import {
  createContext,
  type ReactNode,
  startTransition,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { parsePath, useNavigate } from "react-router";
import { setUnauthorizedHandler } from "../api";
import { hasUnsavedWork } from "../saving";
import { onOtherTabWrite, typedTextsOf } from "../storage";
import { createSession, type Session, type SessionState } from "./session";

type Operations = Pick<
  Session,
  "login" | "adminLogin" | "register" | "logout" | "updateProfile" | "updatePassword"
>;
type AuthContext = SessionState & Operations;

const nothing = async () => {};

const Context = createContext<AuthContext>({
  user: null,
  token: null,
  loading: true,
  sessionVerified: false,
  login: nothing,
  adminLogin: nothing,
  register: nothing,
  logout: () => {},
  updateProfile: nothing,
  updatePassword: nothing,
});

export const useAuth = () => useContext(Context);

export function AuthProvider({ children }: { children: ReactNode }) {
  const [session] = useState(() => createSession(hasUnsavedWork));
  const [state, setState] = useState(session.getState);
  const navigate = useRef(useNavigate());

  useEffect(() => {
    // The router moves in a transition. In the same one, a sign-out followed by a move to another page never
    // shows the guard a page without its user.
    const show = () => startTransition(() => setState(session.getState()));
    const stopFollowing = onOtherTabWrite(({ key }) => {
      if (key === null || key === "token" || key === "auth_user_cache") session.followStorage();
    });
    const unsubscribe = session.subscribe(show);
    setUnauthorizedHandler(() => {
      if (session.interrupt()) return;
      session.logout();
      const here = parsePath(window.location.hash.slice(1));
      if (here.pathname === "/login") return;
      const from = here.pathname === "/register" ? undefined : here;
      navigate.current("/login", { replace: true, state: { from } });
    });
    session.verify();
    return () => {
      unsubscribe();
      stopFollowing();
    };
  }, [session]);

  const value = useMemo<AuthContext>(() => {
    /** The user's own act. After a session that ended by itself, what they typed still waits for them. */
    function logout() {
      for (const text of typedTextsOf(state.user?.id)) text.forget();
      session.logout();
    }
    return { ...session, ...state, logout };
  }, [session, state]);
  return <Context value={value}>{children}</Context>;
}
