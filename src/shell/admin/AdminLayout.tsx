import { Menu as MenuIcon } from "lucide-react";
import { useState } from "react";
import { Outlet } from "react-router";
import { IconButton, useIsMobile } from "@/core/ui";
import { VersionUpdateControl } from "@/core/updates/VersionUpdateControl";
import { AdminMenu } from "./AdminMenu";
import { AdminSidebar } from "./AdminSidebar";

/** The frame of the administration console. */
export default function AdminLayout() {
  // Only how it starts: a window that is resized later keeps what was chosen.
  const isMobile = useIsMobile();
  const [collapsed, setCollapsed] = useState(isMobile);
  const toggle = () => setCollapsed(!collapsed);

  return (
    <div className="flex h-full overflow-hidden">
      <AdminSidebar
        collapsed={collapsed}
        onToggle={toggle}
        // On a phone the open sidebar pushes the page aside.
        onChoose={() => isMobile && setCollapsed(true)}
      />
      <div className="flex min-w-0 flex-1 flex-col max-md:min-w-[calc(100vw-4rem)]">
        <header className="shrink-0 border-line border-b pt-[env(safe-area-inset-top)]">
          <div className="flex h-[55px] items-center gap-2 px-3">
            <IconButton label="菜单" aria-expanded={!collapsed} className="lg:hidden" onClick={toggle}>
              <MenuIcon size={18} />
            </IconButton>
            <div className="ml-auto flex min-w-0 items-center gap-2">
              <VersionUpdateControl variant="inline" />
              <AdminMenu />
            </div>
          </div>
        </header>
        <main className="relative min-h-0 flex-1 overflow-y-auto">
          <Outlet />
        </main>
      </div>
    </div>
  );
}
