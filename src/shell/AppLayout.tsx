import { Suspense, useEffect, useLayoutEffect, useRef, useState } from "react";
import { Outlet, useLocation } from "react-router";
import { migrateLegacyNavigationPrefs } from "@/core/navigation";
import { usePreferences } from "@/core/preferences";
import { useAuth } from "@/core/session";
import { later, PageHeaderSlotContext, useMobileViewportVars } from "@/core/ui";
import { Sidebar } from "./desktop/Sidebar";
import { OfflineBanner } from "./OfflineBanner";
import { ModuleSettingsFooter, PhoneAppBar, PhoneNavigation } from "./phone";
import { useTimedPrefetch } from "./prefetch/timed-prefetch";
// Not fetched later: what is typed right after Ctrl+K must already find the field.
import { GlobalSearchDialog } from "./search/GlobalSearchDialog";
import { useSearchKey } from "./search/useSearchKey";

const ProfileDialog = later(() => import("./ProfileDialog"));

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

/** Stands before the page, so that one that scrolls to something by itself does so afterwards. */
function StartAtTop() {
  const mark = useRef<HTMLSpanElement>(null);
  const { pathname } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page begins at its top
  useLayoutEffect(() => {
    mark.current?.parentElement?.scrollTo(0, 0);
  }, [pathname]);
  return <span ref={mark} hidden />;
}

/** The frame around every page of a signed-in user: the sidebar, or on phones the bars. */
export default function AppLayout() {
  const [headerSlot, setHeaderSlot] = useState<HTMLElement | null>(null);
  const [profileOpen, setProfileOpen] = useState(false);
  const [searchOpen, setSearchOpen] = useState(false);
  const { isInterrupted } = useAuth();
  function openSearch() {
    // Behind the question for the password it would take the focus unseen.
    if (!isInterrupted) setSearchOpen(true);
  }
  useSearchKey(openSearch);
  useTimedPrefetch();
  useMobileViewportVars();
  useNavigationMigration();

  return (
    <PageHeaderSlotContext value={headerSlot}>
      <div className="flex h-full max-md:h-[var(--mobile-viewport-height,100dvh)]">
        <Sidebar onOpenProfile={() => setProfileOpen(true)} onOpenSearch={openSearch} />
        <div className="flex min-w-0 flex-1 flex-col max-md:pb-[calc(4.25rem+env(safe-area-inset-bottom))] max-md:[[data-mobile-keyboard-open=true]_&]:pb-0">
          <PhoneAppBar slotRef={setHeaderSlot} />
          <OfflineBanner />
          <main className="relative min-h-0 flex-1 overflow-y-auto">
            <StartAtTop />
            <Outlet />
          </main>
          <ModuleSettingsFooter />
        </div>
      </div>
      <PhoneNavigation onProfile={() => setProfileOpen(true)} onSearch={openSearch} />
      {profileOpen && (
        <Suspense>
          <ProfileDialog onClose={() => setProfileOpen(false)} />
        </Suspense>
      )}
      {searchOpen && <GlobalSearchDialog onClose={() => setSearchOpen(false)} />}
    </PageHeaderSlotContext>
  );
}
