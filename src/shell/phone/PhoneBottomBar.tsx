/*
 * Draws the fixed bar at the bottom of the phone: one link for each chosen module, then a button
 * that opens the sheet with all of them. The path decides which place is marked, while the caller
 * owns the choice of modules and the sheet's open state. Both kinds of place share `placeClasses`
 * and `Place`, so they change size and colour together.
 */
import { LayoutGrid, type LucideIcon } from "lucide-react";
import { Link, useLocation } from "react-router";
import { MOBILE_NAV_MODULES, moduleAtPath, TO_START } from "@/core/navigation";
import { classes, LAYERS } from "@/core/ui";
import { useEntryPrefetch } from "../prefetch/timed-prefetch";

interface PhoneBottomBarProps {
  /** The modules shown, in order. */
  keys: readonly string[];
  /**
   * Reported to assistive technology as the button's expanded state, and it also highlights the
   * button while the sheet is open.
   */
  featuresOpen: boolean;
  onOpenFeatures(): void;
}

/**
 * Cuts the words for "list" and "assistant" to fit a narrow column: "待办清单" becomes "待办".
 */
const shortLabel = (label: string) => label.replace("清单", "").replace("助手", "");

export function PhoneBottomBar({ keys, featuresOpen, onOpenFeatures }: PhoneBottomBarProps) {
  const { pathname } = useLocation();
  const prefetch = useEntryPrefetch();
  const current = moduleAtPath(MOBILE_NAV_MODULES, pathname)?.key;
  // True when the page belongs to no module or to one not in the bar. With keys `["a", "b"]` and
  // current "c", the last button is marked, so the bar still shows where the user is.
  const elsewhere = !current || !keys.includes(current);
  // Five keys and the button make six columns, which is where icons shrink from 22 to 20 and
  // labels to 11px.
  const dense = keys.length >= 5;

  return (
    <nav
      aria-label="底部导航"
      style={{ zIndex: LAYERS.phoneBar.zIndex }}
      className="phone-bottom-bar fixed inset-x-0 bottom-0 border-line border-t bg-page pb-[env(safe-area-inset-bottom)] md:hidden"
    >
      <div
        className="grid h-[4.25rem] px-1"
        style={{ gridTemplateColumns: `repeat(${keys.length + 1}, minmax(0, 1fr))` }}
      >
        {keys.map((key) => {
          const module = MOBILE_NAV_MODULES.find((entry) => entry.key === key);
          // A key that matches no module is passed over, as there is no address or icon to show
          // for it.
          if (!module) return null;
          const active = key === current;
          return (
            <Link
              key={key}
              to={module.to}
              state={TO_START}
              {...prefetch(key)}
              aria-current={active ? "page" : undefined}
              className={placeClasses(active, dense)}
            >
              <Place icon={module.icon} label={shortLabel(module.label)} active={active} dense={dense} />
            </Link>
          );
        })}
        <button
          type="button"
          aria-haspopup="dialog"
          aria-expanded={featuresOpen}
          aria-current={elsewhere || undefined}
          onClick={onOpenFeatures}
          className={placeClasses(featuresOpen || elsewhere, dense)}
        >
          <Place icon={LayoutGrid} label="全部" active={featuresOpen || elsewhere} dense={dense} />
        </button>
      </div>
    </nav>
  );
}

/**
 * A `const` can stand below the component here because it is first called while rendering, after
 * the whole module has been evaluated.
 */
const placeClasses = (active: boolean, dense: boolean) =>
  classes(
    "flex min-w-0 flex-col items-center justify-center rounded-lg transition-colors active:bg-hover",
    dense ? "gap-0.5" : "gap-1",
    active ? "text-accent" : "text-muted",
  );

interface PlaceProps {
  icon: LucideIcon;
  label: string;
  active: boolean;
  dense: boolean;
}

function Place({ icon: Icon, label, active, dense }: PlaceProps) {
  return (
    <>
      <Icon size={dense ? 20 : 22} strokeWidth={active ? 2.25 : 1.75} />
      <span
        className={classes("max-w-full truncate", dense ? "text-[11px]" : "text-xs", active && "font-medium")}
      >
        {label}
      </span>
    </>
  );
}
