/*
 * Assembles the application: an error boundary, the nested providers, and inside them the routes
 * with the components that run beside them. Because those stand outside the routes, they stay
 * mounted when the page changes. The administration host keeps usage tracking, the routes and the
 * update prompt, and leaves the rest out.
 */
import { IS_ADMIN_HOST } from "@/core/host";
import { PreferencesProvider } from "@/core/preferences";
import { AuthProvider } from "@/core/session";
import { ThemeProvider } from "@/core/theme";
import { ToastProvider, unasked } from "@/core/ui";
import { isAndroidUpdatePluginAvailable } from "@/core/updates/android/plugin";
import { OfflineTasks } from "@/tasks";
import { AppRoutes } from "./AppRoutes";
import { AssistantRequests } from "./assistant/AssistantRequests";
import { QuickNoteCaptureListener } from "./capture/QuickNoteCaptureListener";
import { ErrorBoundary } from "./ErrorBoundary";
import { UpdatePrompt } from "./updates/UpdatePrompt";
import { UsageTracker } from "./usage/UsageTracker";

const Reminders = unasked(() => import("./reminders/Reminders"));
const AndroidUpdatePrompt = unasked(() => import("./updates/android/AndroidUpdatePrompt"));

/**
 * The nesting order counts, since a component reads context only from providers above it: the
 * theme can use preferences and session, not the reverse.
 */
export const App = () => (
  <ErrorBoundary>
    <AuthProvider>
      <PreferencesProvider>
        <ThemeProvider>
          <ToastProvider>
            {!IS_ADMIN_HOST && <QuickNoteCaptureListener />}
            {!IS_ADMIN_HOST && isAndroidUpdatePluginAvailable() && <AndroidUpdatePrompt />}
            <UsageTracker />
            <AppRoutes />
            <UpdatePrompt />
            {!IS_ADMIN_HOST && <Reminders />}
            {!IS_ADMIN_HOST && <OfflineTasks />}
            {!IS_ADMIN_HOST && <AssistantRequests />}
          </ToastProvider>
        </ThemeProvider>
      </PreferencesProvider>
    </AuthProvider>
  </ErrorBoundary>
);
