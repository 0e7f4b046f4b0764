import { Hono } from "hono";
import type { SignedIn } from "./core/http";

/**
 * What the client asks for by itself before the pages behind it exist.
 * A family that gets its own file is mounted before this one and takes its lines away.
 */
const EMPTY: Record<string, object> = {
  "/knowledge": [],
  "/knowledge/meta": { personal_sections: [], work_sections: [] },
  "/reading/workspace": { connection: { connected: false, last_sync_at: null }, books: [], sync: null },
  "/reading/books": [],
  "/reading/items/search": [],
  "/mail/emails": [],
};

export function emptyFamilies() {
  const routes = new Hono<SignedIn>();
  for (const [path, answer] of Object.entries(EMPTY)) routes.get(path, (context) => context.json(answer));
  return routes;
}
