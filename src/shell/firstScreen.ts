import { getAuthToken } from "@/core/api";
import { IS_ADMIN_HOST } from "@/core/host";
import { storedUser } from "@/core/session";
import { moduleAtPath, NAV_MODULES } from "./navigation";
import { PAGES, type Page, type PageKey } from "./pages";

/** Fetches the frame and the page at an address side by side instead of one after the other. */
export function fetchWorkspace(address: string): Promise<unknown> {
  const [path = ""] = address.split("?");
  const key = path.length > 1 ? (moduleAtPath(NAV_MODULES, path)?.key ?? path.slice(1)) : "agent";
  const page: Page | undefined = Object.hasOwn(PAGES, key) ? PAGES[key as PageKey] : undefined;
  return Promise.all([PAGES.layout.preload(), page?.preload?.()]).catch(() => {});
}

/** Fetches what the first screen will be made of. Resolves once the first render has all that it needs. */
export async function fetchFirstScreen() {
  const address = location.hash.slice(1);
  if (IS_ADMIN_HOST) return;
  if (storedUser()) return fetchWorkspace(address);
  if (getAuthToken()) return;
  const signIn = PAGES[address === "/register" ? "register" : "login"].preload().catch(() => {});
  // Any other address first asks the server whether there is a session.
  if (address === "/register" || address === "/login") await signIn;
}
