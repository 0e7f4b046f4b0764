/*
 * Renders the phone's top bar: a title worked out from the address, the loaded lists and the
 * default view, plus an empty slot at the right. The slot's element goes to the caller through
 * `slotRef`, so other code can place actions there. On the tasks page a menu button opens the
 * drawer through the shared shell store.
 */
import { Menu } from "lucide-react";
import { useLocation } from "react-router";
import { usePreferences } from "@/core/preferences";
import { IconButton } from "@/core/ui";
import { pageTitle } from "./pageTitle";
import { usePhoneShell } from "./phone-shell";

/**
 * Matched against the whole path, so a deeper path such as `/calendar/x` would still get this bar.
 */
const PAGES_WITH_OWN_HEADER = ["/agent", "/calendar"];

export function PhoneAppBar({ slotRef }: { slotRef: (slot: HTMLElement | null) => void }) {
  const { pathname, search } = useLocation();
  const { getPref } = usePreferences();
  const lists = usePhoneShell((shell) => shell.lists);
  const drawerOpen = usePhoneShell((shell) => shell.drawerOpen);
  // Has to stay below the hooks, which must run in the same order on each render. The slot is not
  // rendered on these pages either, so `slotRef` holds no element there.
  if (PAGES_WITH_OWN_HEADER.includes(pathname)) return null;

  return (
    <header className="z-20 shrink-0 border-line border-b bg-page pt-[env(safe-area-inset-top)] md:hidden">
      <div className="flex h-[53px] items-center gap-1 pr-2 pl-1">
        {pathname === "/todos" && (
          <IconButton
            label="打开待办清单"
            aria-haspopup="dialog"
            aria-expanded={drawerOpen}
            onClick={() => usePhoneShell.setState({ drawerOpen: true })}
          >
            <Menu size={20} />
          </IconButton>
        )}
        <h1 className="min-w-0 flex-1 truncate font-semibold text-ink text-xl first:pl-3">
          {pageTitle(pathname, new URLSearchParams(search), lists ?? [], getPref("todoDefaultView"))}
        </h1>
        <div ref={slotRef} className="mobile-header-actions flex shrink-0 items-center" />
      </div>
    </header>
  );
}
