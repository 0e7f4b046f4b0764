import { Hono, type NotFoundHandler } from "hono";
import { cors } from "hono/cors";
import { matchedRoutes } from "hono/route";
import { requireAdministrator } from "./accounts/administrators";
import { accounts } from "./accounts/routes";
import { ai } from "./agent/ai-routes";
import { followups } from "./agent/followup-routes";
import { agentRuns } from "./agent/run-routes";
import { anniversaries } from "./anniversaries/routes";
import { calendarEvents } from "./calendar/routes";
import { cloudNotes } from "./cloud-notes/routes";
import { feishu } from "./connectors/feishu-routes";
import type { Backend } from "./core/backend";
import { compressJson, noStore, notFound, Refusal, type SignedIn } from "./core/http";
import { requireSignIn } from "./core/sessions";
import { diagnostics } from "./diagnostics/routes";
import { emptyFamilies } from "./empty-families";
import type { Levers } from "./levers";
import { noteImages } from "./notes/image-routes";
import { notes } from "./notes/routes";
import { noteTags } from "./notes/tag-routes";
import { settings } from "./settings/routes";
import { todoAttachments } from "./tasks/routes/attachments";
import { todoListFolders } from "./tasks/routes/list-folders";
import { todoLists } from "./tasks/routes/lists";
import { todoQuickNotes } from "./tasks/routes/quick-notes";
import { todoSections } from "./tasks/routes/sections";
import { todoTags } from "./tasks/routes/tags";
import { todos } from "./tasks/routes/todos";
import { android, androidDownloads } from "./updates/android-routes";
import { version } from "./updates/version-routes";
import { usage } from "./usage/routes";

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
