import { getAuthToken } from "@/core/api";
import { IS_ADMIN_HOST } from "@/core/host";
import { storedUser } from "@/core/session";
import { fetched } from "./fetched";
import { fetchWorkspace } from "./workspace";

export const LoginPage = fetched(() => import("./sign-in/LoginPage"));
export const RegisterPage = fetched(() => import("./sign-in/RegisterPage"));

/** Fetches what the first screen will be made of. Resolves once the first render has all that it needs. */
export async function fetchFirstScreen() {
  const address = location.hash.slice(1);
  if (IS_ADMIN_HOST) return;
  if (storedUser()) return fetchWorkspace(address);
  if (getAuthToken()) return;
  const signIn = (address === "/register" ? RegisterPage : LoginPage).preload().catch(() => {});
  // Any other address first asks the server whether there is a session.
  if (address === "/register" || address === "/login") await signIn;
}
