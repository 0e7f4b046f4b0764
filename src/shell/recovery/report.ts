import { api } from "@/core/api";
import { IS_DESKTOP_SHELL } from "@/core/host";
import { getAppVersion } from "@/core/updates/app-version";

/** Tells the server of an error. Nobody waits for it: the page may already be loading again. */
export function reportError(errorId: string, error: Error, componentStack: string) {
  api.diagnostics
    .reportClientError({
      error_id: errorId,
      version: getAppVersion() ?? "unknown",
      route: location.pathname + location.hash,
      name: error.name,
      message: error.message,
      stack: error.stack ?? "",
      component_stack: componentStack,
      platform: IS_DESKTOP_SHELL ? "desktop" : "web",
      reported_at: new Date().toISOString(),
    })
    .catch(() => {});
}
