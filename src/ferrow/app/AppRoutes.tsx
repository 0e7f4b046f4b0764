import type { MailSession } from "common/webmail";
import { Navigate, Outlet, Route, Routes } from "react-router";
import { AccountManager, SETTINGS_PAGES } from "../settings/pages";
import { SettingsLayout } from "../settings/SettingsLayout";
import { MailRoute } from "./MailRoute";
import { ManagedAccountNotice } from "./ManagedAccountNotice";
import { SessionRoot } from "./SessionRoot";

const toUnified = <Navigate to="/mail/unified" replace />;

/** `session` when it is known already. */
export const AppRoutes = ({ session }: { session?: MailSession }) => (
  <Routes>
    <Route element={<SessionRoot known={session} />}>
      <Route index element={toUnified} />
      <Route path="mail/unified" element={<MailRoute unified />} />
      <Route path="mail/:folder" element={<MailRoute />} />
      <Route path="settings/connections" element={<AccountManager />} />
      <Route
        path="settings"
        element={
          <SettingsLayout>
            <Outlet />
          </SettingsLayout>
        }
      >
        <Route index element={<Navigate to="/settings/general" replace />} />
        {Object.entries(SETTINGS_PAGES).map(([path, Page]) => (
          <Route key={path} path={path} element={<Page />} />
        ))}
        <Route path="danger-zone" element={<ManagedAccountNotice />} />
        <Route path="security" element={<ManagedAccountNotice />} />
      </Route>
      <Route path="*" element={toUnified} />
    </Route>
  </Routes>
);
