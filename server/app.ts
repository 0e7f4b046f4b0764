import { Hono, type NotFoundHandler } from "hono";
import { cors } from "hono/cors";
import { matchedRoutes } from "hono/route";
import { requireAdministrator } from "./administrators";
import { accounts } from "./api/accounts";
import { agentRuns } from "./api/agent-runs";
import { ai } from "./api/ai";
import { android, androidDownloads } from "./api/android";
import { anniversaries } from "./api/anniversaries";
import { calendarEvents } from "./api/calendar-events";
import { cloudNotes } from "./api/cloud-notes";
import { diagnostics } from "./api/diagnostics";
import { emptyFamilies } from "./api/empty-families";
import { feishu } from "./api/feishu";
import { followups } from "./api/followups";
import { noteImages } from "./api/note-images";
import { noteTags } from "./api/note-tags";
import { notes } from "./api/notes";
import { settings } from "./api/settings";
import { todoAttachments } from "./api/todo-attachments";
import { todoListFolders } from "./api/todo-list-folders";
import { todoLists } from "./api/todo-lists";
import { todoQuickNotes } from "./api/todo-quick-notes";
import { todoSections } from "./api/todo-sections";
import { todoTags } from "./api/todo-tags";
import { todos } from "./api/todos";
import { usage } from "./api/usage";
import { version } from "./api/version";
import type { Backend } from "./backend";
import { compressJson, noStore, notFound, Refusal, type SignedIn } from "./http";
import type { Levers } from "./levers";
import { requireSignIn } from "./sessions";

type Family = (backend: Backend) => Hono<SignedIn>;

/** Every family names its full paths below /api. These decide themselves who may call them. */
const OPEN_FAMILIES: Family[] = [accounts, android, diagnostics, noteImages, version];
/** These know who is asking, in `context.var.userId`. */
const SIGNED_IN_FAMILIES: Family[] = [
  settings,
  // Before `todos`, which takes any one segment for an id.
  todoTags,
  todos,
  todoAttachments,
  todoQuickNotes,
  todoLists,
  todoListFolders,
  todoSections,
  calendarEvents,
  anniversaries,
  feishu,
  notes,
  noteTags,
  cloudNotes,
  agentRuns,
  ai,
  followups,
  usage,
  emptyFamilies,
];

/** Whatever stands below these is for administrators alone. */
const ADMINISTRATION = ["/admin/*", "/harness/admin/*", "/usage/admin/*"];

/** A client that another local program serves, such as the desktop shell. */
function isLocalOrigin(origin: string): boolean {
  const { hostname = "" } = URL.canParse(origin) ? new URL(origin) : {};
  return /^(localhost|127\.0\.0\.1|\[::1\]|.+\.localhost)$/.test(hostname);
}

/** The whole HTTP side of the backend, without a port: tests call it through `app.request`. */
export function createApp(
  backend: Backend,
  { pages, levers }: { pages?: NotFoundHandler; levers?: Levers } = {},
) {
  const api = new Hono<SignedIn>();
  api.use(compressJson, noStore);
  api.use(
    cors({
      origin: (origin) => (isLocalOrigin(origin) ? origin : null),
      credentials: true,
      allowHeaders: ["Authorization", "Content-Type", "Idempotency-Key"],
      allowMethods: ["GET", "POST", "PUT", "PATCH", "DELETE"],
      exposeHeaders: ["Retry-After"],
      maxAge: 600,
    }),
  );
  for (const family of OPEN_FAMILIES) api.route("/", family(backend));

  const signedIn = requireSignIn(backend);
  const administrator = requireAdministrator(backend);
  for (const path of ADMINISTRATION) api.use(path, signedIn, administrator);
  api.use((context, next) => {
    // An unknown path is no lost session.
    const answered = matchedRoutes(context).some(({ method }) => method !== "ALL");
    return answered ? signedIn(context, next) : next();
  });
  for (const family of SIGNED_IN_FAMILIES) api.route("/", family(backend));
  api.all("/*", () => {
    throw notFound();
  });

  const app = new Hono();
  if (levers) {
    app.use(levers.interfere);
    app.route("/levers", levers.routes);
  }
  app.route("/api", api);
  app.route("/download", androidDownloads(backend));
  // Not a route of its own, which would also match below /api.
  if (pages) app.notFound(pages);
  app.onError((error, context) => {
    if (error instanceof Refusal) {
      return context.json({ error: error.message, ...error.extra }, error.status, error.headers);
    }
    // A client that left in the middle of its upload is no fault of ours.
    if (!context.req.raw.signal.aborted) console.error(error);
    return context.json({ error: "服务暂时异常，请稍后重试" }, 500);
  });
  return app;
}
