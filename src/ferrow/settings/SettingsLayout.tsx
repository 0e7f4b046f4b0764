/*
 * Puts a settings page into a frame with a link back, a navigation and a scrolling area. The
 * entries and the way back come from `useSettingsNavigation`. The navigation is hidden while the
 * sidebar is open on a larger screen, and shown when the sidebar is collapsed or missing, or on a
 * phone. Mounting the frame also starts loading the code of the other pages.
 */
import { ArrowLeft } from "lucide-react";
import { type ReactNode, useEffect } from "react";
import { Link, useLocation } from "react-router";
import { Button } from "../core/kit/Button";
import { ScrollArea } from "../core/kit/display";
import { SidebarMenuButton, SidebarRow, useSidebar } from "../core/kit/sidebar";
import { useMailAccounts } from "../frame/accounts";
import { messages } from "../locales";
import { useSettingsNavigation } from "./navigation";
import { AccountManager, SETTINGS_PAGES } from "./pages";

/** On a phone the row is wider than the screen. */
const bringIntoView = (link: HTMLElement | null) =>
  void link?.scrollIntoView({ block: "nearest", inline: "nearest" });

export function SettingsLayout({ children }: { children: ReactNode }) {
  const { items, backHref } = useSettingsNavigation();
  const { pathname } = useLocation();
  const title = messages["navigation.sidebar.settings"]();

  const { isCollapsed, isMobile } = useSidebar();
  // May be absent, in which case the navigation is shown here. Mailboxes still loading count as a
  // sidebar, so the navigation does not appear for a moment and vanish again.
  const mailboxes = useMailAccounts();
  // There is no sidebar without a mailbox.
  const isInSidebar =
    !isCollapsed && !isMobile && (mailboxes?.loading || Boolean(mailboxes?.accounts.length));

  // So that the step from page to page shows no blank.
  useEffect(() => {
    // `AccountManager` is named apart from the pages in `SETTINGS_PAGES`. The empty dependency
    // list makes this run on mount, not on each change of page.
    for (const page of [AccountManager, ...Object.values(SETTINGS_PAGES)]) page.prefetch();
  }, []);

  // The key on the scroll area makes React build it anew for each path, so a page starts at its
  // top and keeps no state from the one before. The ref is a constant function, so React calls it
  // when a link becomes active and not on every render. The tab index lets the keyboard scroll the
  // area.
  return (
    <div className="flex h-full flex-col">
      <div className="flex h-12 shrink-0 items-center justify-between border-line border-b pr-4 pl-2">
        <Button asChild variant="ghost" size="xs" className="px-2">
          <Link to={backHref}>
            <ArrowLeft />
            {messages["common.actions.back"]()}
          </Link>
        </Button>
        <span className="text-muted text-sm max-sm:hidden">{title}</span>
      </div>
      <div className="flex min-h-0 flex-1 max-md:flex-col">
        <nav
          aria-label={title}
          hidden={isInSidebar}
          className="flex shrink-0 gap-0.5 overflow-auto border-line p-2 [scrollbar-width:none] max-md:border-b max-md:py-1 md:w-52 md:flex-col md:border-r"
        >
          {items.map(({ href, title, icon: Icon, active }) => (
            <SidebarRow key={title} className="shrink-0">
              <SidebarMenuButton asChild isActive={active} className="max-md:px-3">
                <Link to={href} ref={active ? bringIntoView : undefined}>
                  <Icon className="in-aria-[current]:fill-accent/20 max-md:hidden" />
                  {title}
                </Link>
              </SidebarMenuButton>
            </SidebarRow>
          ))}
        </nav>
        <ScrollArea
          key={pathname}
          tabIndex={0}
          className="-outline-offset-2 relative min-w-0 flex-1 p-4 [scrollbar-gutter:stable] md:p-8"
        >
          <div className="mx-auto max-w-175">{children}</div>
        </ScrollArea>
      </div>
    </div>
  );
}
