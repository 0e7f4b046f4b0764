/*
 * Maps addresses to pages, with one table for the administration host and one for the workspace.
 * Both contain the same administration branch, and pages are looked up by key, so one page can
 * stand at several addresses. The tables are built once when the module loads; rendering just
 * picks one by host.
 */
import { Suspense } from "react";
import { Navigate, Route, Routes, useLocation } from "react-router";
import { IS_ADMIN_HOST } from "@/core/host";
import { ErrorBoundary } from "./ErrorBoundary";
import { fetched } from "./fetched";
import { LoginPage, RegisterPage } from "./first-screen";
import { PageLoadingFallback } from "./PageLoadingFallback";
import { PAGES, type PageKey, type PageProps } from "./pages";
import { RequireAuth } from "./RequireAuth";
import { AppLayout } from "./workspace";

const AdminLayout = fetched(() => import("./admin/AdminLayout"));
const AdminLoginPage = fetched(() => import("./sign-in/AdminLoginPage"));

/**
 * Runs while the tables are built, so it returns an element without rendering the page yet. The
 * props let one page serve two routes, as usage-insights does with and without aggregate.
 */
function show(key: PageKey, props?: PageProps) {
  const Page = PAGES[key];
  return <Page {...props} />;
}

/**
 * Replaces the history entry; otherwise Back would return to the redirecting address and be sent
 * forward again.
 */
const leadTo = (path: string) => <Navigate to={path} replace />;

/** The connectors live in the agent workspace; their former address goes on working. */
function IntegrationsRedirect() {
  // Other parameters survive: ?tab=x&id=5 leads to /agent?id=5&section=connectors.
  const query = new URLSearchParams(useLocation().search);
  query.delete("tab");
  query.set("section", "connectors");
  return leadTo(`/agent?${query}`);
}

/**
 * An element and not a component, because Routes accepts just Route elements and fragments as its
 * children. The guard sits on the parent, so a page added inside is covered by the administrator
 * check as well.
 */
const administration = (
  <Route
    path="/admin"
    element={
      <RequireAuth requireAdmin>
        <AdminLayout />
      </RequireAuth>
    }
  >
    <Route index element={leadTo("/admin/dashboard")} />
    <Route path="dashboard" element={show("admin-dashboard")} />
    <Route path="usage" element={show("usage-insights", { aggregate: true })} />
    <Route path="users" element={show("admin-users")} />
    <Route path="ai" element={show("admin-ai")} />
    <Route path="skills" element={show("admin-skills")} />
  </Route>
);

/**
 * The login page stands outside the guarded branch, or a visitor without a session would be
 * redirected to it without end. An unknown address goes to the dashboard, whose guard then
 * decides.
 */
const administrationHost = (
  <Routes>
    <Route path="/login" element={<AdminLoginPage />} />
    {administration}
    <Route path="*" element={leadTo("/admin/dashboard")} />
  </Routes>
);

/**
 * The article route has a guard of its own because it stands outside the layout, without sidebar
 * or bars. The route without a path wraps its children in guard and frame, which stay mounted
 * while the user moves among them. React Router ranks routes by how specific they are, so the
 * catch-all need not come last.
 */
const workspace = (
  <Routes>
    <Route path="/" element={leadTo("/agent")} />
    <Route path="/login" element={<LoginPage />} />
    <Route path="/register" element={<RegisterPage />} />
    <Route path="/cloud-notes/article" element={<RequireAuth>{show("cloud-notes")}</RequireAuth>} />
    <Route
      element={
        <RequireAuth>
          <AppLayout />
        </RequireAuth>
      }
    >
      <Route path="/agent" element={show("agent")} />
      <Route path="/ai" element={show("agent-hand-off")} />
      <Route path="/todos" element={show("todos")} />
      <Route path="/matrix" element={show("matrix")} />
      <Route path="/calendar" element={show("calendar")} />
      <Route path="/notes" element={show("notes")} />
      <Route path="/cloud-notes" element={show("cloud-notes")} />
      <Route path="/knowledge" element={show("knowledge")} />
      <Route path="/knowledge-bases" element={show("knowledge-bases")} />
      <Route path="/reading/*" element={show("reading")} />
      <Route path="/anniversaries" element={show("anniversaries")} />
      <Route path="/habits" element={show("habits")} />
      <Route path="/usage-insights" element={show("usage-insights")} />
      <Route path="/passwords" element={show("passwords")} />
      <Route path="/mail/inbox" element={show("mail")} />
      <Route path="/mail/assistant" element={show("mail-assistant")} />
      <Route path="/mail/email/:id" element={show("mail-detail")} />
      <Route path="/settings" element={show("settings")} />
      <Route path="/integrations" element={<IntegrationsRedirect />} />
      <Route path="/journal" element={leadTo("/todos")} />
      <Route path="/pomodoro" element={leadTo("/todos")} />
      <Route path="/mail" element={leadTo("/mail/inbox")} />
    </Route>
    {administration}
    <Route path="*" element={leadTo("/agent")} />
  </Routes>
);

/**
 * A second boundary inside the one in App: a page that fails is replaced here, while the providers
 * and the components beside the routes live on.
 */
export const AppRoutes = () => (
  <ErrorBoundary>
    <Suspense fallback={<PageLoadingFallback />}>{IS_ADMIN_HOST ? administrationHost : workspace}</Suspense>
  </ErrorBoundary>
);
