import { lazy, Suspense, useEffect, useState } from "react";
import { Outlet } from "react-router";
import { usePreferences } from "@/core/preferences";
import { useMobileViewportVars } from "@/core/ui";
import { Sidebar } from "./desktop/Sidebar";
import { migrateLegacyNavigationPrefs } from "./navigation";
import { PageLoadingFallback } from "./PageLoadingFallback";
import { ModuleSettingsFooter, PageHeaderSlotContext, PhoneAppBar, PhoneNavigation } from "./phone";

const ProfileDialog = lazy(() => import("./ProfileDialog"));

function useNavigationMigration() {
  const { loadedFromServer, getPref, setPrefs, retrySync } = usePreferences();
  const due = loadedFromServer && getPref("readingNavigationUnified") !== "true";
  useEffect(() => {
    if (!due) return;
    setPrefs(
      migrateLegacyNavigationPrefs(
        getPref("sidebarHiddenModules", "[]"),
        getPref("sidebarModuleOrder", "[]"),
      ),
    );
    // Sent at once: while something waits to be sent, the browser asks before it leaves the page.
    retrySync();
  }, [due, getPref, setPrefs, retrySync]);
}

/** The frame around every page of a signed-in user: the sidebar, or on phones the bars. */
export default function AppLayout() {
  const [headerSlot, setHeaderSlot] = useState<HTMLElement | null>(null);
  const [profileOpen, setProfileOpen] = useState(false);
  useMobileViewportVars();
  useNavigationMigration();

  return (
    <PageHeaderSlotContext value={headerSlot}>
      <div className="flex h-full max-md:h-[var(--mobile-viewport-height,100dvh)]">
        <Sidebar onOpenProfile={() => setProfileOpen(true)} />
        <div className="flex min-w-0 flex-1 flex-col max-md:pb-[calc(4.25rem+env(safe-area-inset-bottom))] max-md:[[data-mobile-keyboard-open=true]_&]:pb-0">
          <PhoneAppBar slotRef={setHeaderSlot} />
          <main className="relative min-h-0 flex-1 overflow-y-auto">
            <Suspense fallback={<PageLoadingFallback />}>
              <Outlet />
            </Suspense>
          </main>
          <ModuleSettingsFooter />
        </div>
      </div>
      <PhoneNavigation onProfile={() => setProfileOpen(true)} />
      {profileOpen && (
        <Suspense>
          <ProfileDialog onClose={() => setProfileOpen(false)} />
        </Suspense>
      )}
    </PageHeaderSlotContext>
  );
}
