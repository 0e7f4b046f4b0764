import { PreferencesProvider } from "@/core/preferences";
import { AuthProvider } from "@/core/session";
import { ThemeProvider } from "@/core/theme";
import { ToastProvider } from "@/core/ui";
import { AppRoutes } from "./AppRoutes";
import { ErrorBoundary } from "./ErrorBoundary";

export const App = () => (
  <ErrorBoundary>
    <AuthProvider>
      <PreferencesProvider>
        <ThemeProvider>
          <ToastProvider>
            <AppRoutes />
          </ToastProvider>
        </ThemeProvider>
      </PreferencesProvider>
    </AuthProvider>
  </ErrorBoundary>
);
