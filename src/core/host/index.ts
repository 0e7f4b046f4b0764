import { desktopBridge } from "./desktop";
import { nativePlugins } from "./native";

export * from "./connection";
export * from "./desktop";
export * from "./native";
export * from "./notifications";

const SHELL_SERVED_ORIGIN = "http://127.0.0.1:59602";
const page: Partial<Location> = globalThis.location ?? {};
const isLocalPage = page.hostname === "localhost" || page.hostname === "127.0.0.1";

/** Where the hosted application stands. Built without the setting, it is the backend's own default address. */
const publicOrigin = new URL(import.meta.env.VITE_PUBLIC_ORIGIN || "http://127.0.0.1:3001");
const adminHost = import.meta.env.VITE_ADMIN_HOST || `admin.${publicOrigin.hostname}`;

export const IS_NATIVE_APP = nativePlugins.isNativePlatform();
export const IS_DESKTOP_SHELL = desktopBridge() !== undefined;
/** The desktop shell shows the hosted site. */
export const IS_DESKTOP_REMOTE = IS_DESKTOP_SHELL && /^https?:$/.test(page.protocol ?? "") && !isLocalPage;
/** The desktop shell serves the client from its own backend. */
export const IS_LOCAL_BACKEND = IS_DESKTOP_SHELL && isLocalPage;
/** The page is the administration console, not the workspace. */
export const IS_ADMIN_HOST =
  page.hostname === adminHost ||
  page.hostname === "admin.localhost" ||
  (isLocalPage && new URLSearchParams(page.search).has("admin-preview"));

/** The address of a path on the hosted site, wherever this page itself comes from. */
export const hostedUrl = (path: string) => publicOrigin.origin + path;

export const APP_ORIGIN =
  IS_NATIVE_APP && page.origin === SHELL_SERVED_ORIGIN ? SHELL_SERVED_ORIGIN : publicOrigin.origin;

function chooseApiBase() {
  if (IS_LOCAL_BACKEND) return "http://127.0.0.1:3001/api";
  return IS_NATIVE_APP ? `${APP_ORIGIN}/api` : "/api";
}
export const API_BASE = chooseApiBase();
/** Empty in a browser, where it means the page's own origin. */
export const API_ORIGIN = API_BASE.slice(0, -"/api".length);

/** The address of an endpoint that stands beside the API base instead of under it. */
export function appUrl(path: string): string {
  const absolute = path.startsWith("/") ? path : `/${path}`;
  return IS_NATIVE_APP ? APP_ORIGIN + absolute : absolute;
}
