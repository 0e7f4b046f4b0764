import { fetched } from "./fetched";
import { fetchPageAt } from "./pages";

export const AppLayout = fetched(() => import("./AppLayout"));

/** Fetches the frame and the page at an address side by side instead of one after the other. */
export const fetchWorkspace = (address: string) =>
  Promise.all([AppLayout.preload().catch(() => {}), fetchPageAt(address)]);
