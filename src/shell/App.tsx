import { IS_ADMIN_HOST } from "@/core/host";
import { PreferencesProvider } from "@/core/preferences";
import { AuthProvider } from "@/core/session";
import { ThemeProvider } from "@/core/theme";
import { ToastProvider } from "@/core/ui";
import { AppRoutes } from "./AppRoutes";
import { AssistantRequests } from "./assistant/AssistantRequests";
import { ErrorBoundary } from "./ErrorBoundary";
import { Reminders } from "./reminders/Reminders";
import { AndroidUpdatePrompt } from "./updates/android/AndroidUpdatePrompt";
import { UpdatePrompt } from "./updates/UpdatePrompt";

export const App = () => (
  <ErrorBoundary>
    <AuthProvider>
      <PreferencesProvider>
        <ThemeProvider>
          <ToastProvider>
            {!IS_ADMIN_HOST && <AndroidUpdatePrompt />}
            <AppRoutes />
            <UpdatePrompt />
            {!IS_ADMIN_HOST && <AssistantRequests />}
            {!IS_ADMIN_HOST && <Reminders />}
          </ToastProvider>
        </ThemeProvider>
      </PreferencesProvider>
    </AuthProvider>
  </ErrorBoundary>
);
