/*
 * Chooses the sidebar's content by the current path: settings links on settings pages, the mailbox
 * navigation elsewhere. The footer follows the same choice, so content and footer switch together.
 */
import { useLocation } from "react-router";
import { Sidebar, SidebarContent, SidebarFooter, SidebarTrigger, useSidebar } from "../core/kit/sidebar";
import { navigationConfig, settingsFooterNavigation } from "../core/navigation";
import { ACCOUNTS_PATH } from "../frame/accounts";
import { AccountManagementBar } from "./AccountManagementBar";
import { AccountNavigation } from "./AccountNavigation";
import { NavMain } from "./NavMain";

export function AppSidebar() {
  const { pathname } = useLocation();
  const { isCollapsed } = useSidebar();
  const { settings } = navigationConfig;
  // The accounts page is excluded by exact path, so it keeps the mailbox navigation and its
  // management bar even if its address begins with the settings path.
  const inSettings = pathname.startsWith(settings.path) && pathname !== ACCOUNTS_PATH;
  return (
    <Sidebar>
      {inSettings && !isCollapsed && (
        <p className="whitespace-nowrap px-4 pt-4 text-muted text-sm">邮箱设置</p>
      )}
      <SidebarContent>
        {inSettings ? <NavMain items={settings.sections} /> : <AccountNavigation />}
      </SidebarContent>
      <SidebarFooter>
        {inSettings ? <NavMain items={settingsFooterNavigation} /> : <AccountManagementBar />}
        <SidebarTrigger label={isCollapsed ? "展开侧栏" : "收起侧栏"} className="max-md:hidden" />
      </SidebarFooter>
    </Sidebar>
  );
}
