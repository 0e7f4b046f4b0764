/*
 * Turns the current path into a navigation module and, for a chosen few, puts a toolbar with one
 * link to the settings below the page. The link opens the features tab and names the module in the
 * query.
 */
import { SlidersHorizontal } from "lucide-react";
import { Link, useLocation } from "react-router";
import { MOBILE_NAV_MODULES, moduleAtPath } from "@/core/navigation";
import { ManagementToolbar } from "@/core/ui";

/**
 * Compared with `module.key`, so an entry must be spelled exactly like the key in
 * `MOBILE_NAV_MODULES`.
 */
const MODULES_WITH_SETTINGS_LINK = ["matrix", "anniversaries", "habits", "passwords"];

/** Leads from a module's page to its settings, on phones and where the page has no such link itself. */
export function ModuleSettingsFooter() {
  const { pathname } = useLocation();
  const module = moduleAtPath(MOBILE_NAV_MODULES, pathname);
  // The test for a missing module comes first because a path may match none, and `module.key` is
  // read right after it.
  if (!module || !MODULES_WITH_SETTINGS_LINK.includes(module.key)) return null;
  const label = `${module.label}设置`;

  return (
    <footer className="shrink-0 md:hidden">
      <ManagementToolbar label={`${module.label}管理`} className="flex px-1">
        <Link
          to={`/settings?tab=features&module=${module.key}`}
          title={label}
          className="flex h-11 items-center gap-2 rounded-md px-3 text-muted text-sm active:bg-pressed"
        >
          <SlidersHorizontal size={16} />
          {label}
        </Link>
      </ManagementToolbar>
    </footer>
  );
}
