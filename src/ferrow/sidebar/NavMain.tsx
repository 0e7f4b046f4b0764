/*
 * Draws the navigation sections, whose links depend on the current address: navigationLink puts
 * the way back from the settings into them. Following a link also clears the filters and closes
 * the mobile sidebar.
 */
import { Link, useLocation } from "react-router";
import { useAddressKey } from "../core/address";
import { Separator } from "../core/kit/display";
import { SidebarHeading, SidebarMenuButton, SidebarRow, useSidebar } from "../core/kit/sidebar";
import type { NavigationItem, NavigationSection } from "../core/navigation";
import { clearAllFilters } from "../palette/active-filters";
import { navigationLink } from "./navigationLink";

function NavItem({ item }: { item: NavigationItem }) {
  const { isCollapsed, setOpenMobile } = useSidebar();
  const path = useLocation().pathname;
  const href = navigationLink(item, {
    path,
    category: useAddressKey("category"),
    from: useAddressKey("from"),
  });
  // In the collapsed sidebar only the icon is seen, but the title stays for screen readers.
  const content = (
    <>
      <item.icon />
      <span className={isCollapsed ? "sr-only" : "truncate"}>{item.title}</span>
    </>
  );

  function onFollow() {
    clearAllFilters();
    setOpenMobile(false);
  }

  // There is no Link in here, because aria-disabled merely announces the state and would not stop
  // a click from navigating.
  if (item.disabled)
    return (
      <SidebarRow className="opacity-50 hover:bg-transparent">
        <SidebarMenuButton aria-disabled tooltip={item.title} className="cursor-not-allowed">
          {content}
        </SidebarMenuButton>
      </SidebarRow>
    );
  // One slash at the end is ignored: "/mail/" marks the item with the url "/mail", while
  // "/mail/sent" does not.
  return (
    <SidebarRow>
      <SidebarMenuButton asChild isActive={path.replace(/\/$/, "") === item.url} tooltip={item.title}>
        <Link to={href} onClick={onFollow}>
          {content}
        </Link>
      </SidebarMenuButton>
    </SidebarRow>
  );
}

export function NavMain({ items }: { items: NavigationSection[] }) {
  const { isCollapsed } = useSidebar();
  return items.map(({ title, items }) => (
    <div key={title} className="w-full">
      {title && (isCollapsed ? <Separator className="my-2" /> : <SidebarHeading>{title}</SidebarHeading>)}
      {items.map((item) => (
        <NavItem key={item.url} item={item} />
      ))}
    </div>
  ));
}
