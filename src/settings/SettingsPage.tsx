/*
 * Turns the query of the address into the settings screen. readAddress gives either a forward,
 * which replaces the address, or a tab with an optional anchor. A phone gets the index until a tab
 * is named; otherwise the navigation column and the tab are drawn. The chosen tab is held only in
 * the address, so links and the browser's history switch it.
 */
import { ChevronLeft } from "lucide-react";
import { useLayoutEffect, useRef } from "react";
import { Navigate, useLocation, useSearchParams } from "react-router";
import { classes, IconButton, useIsMobile } from "@/core/ui";
import { AboutSettings } from "./about/AboutSettings";
import { AccountSecuritySettings } from "./account/AccountSecuritySettings";
import { FeatureSettings } from "./features/FeatureSettings";
import type { SettingsNavItem } from "./nav-sections";
import { readAddress } from "./readAddress";
import { SettingsIndex, SettingsNavigation } from "./SettingsNavigation";
import { SystemSettings } from "./system/SystemSettings";

/**
 * Tab looks up its content and greatest width here by tab.key, so each navigation item that
 * readAddress can give needs an entry.
 */
const TABS = {
  system: { Content: SystemSettings, width: "max-w-3xl" },
  features: { Content: FeatureSettings, width: "max-w-6xl" },
  account: { Content: AccountSecuritySettings, width: "max-w-2xl" },
  about: { Content: AboutSettings, width: "max-w-2xl" },
};

function Tab({ tab, anchor }: { tab: SettingsNavItem; anchor?: string }) {
  const [, setQuery] = useSearchParams();
  // The router makes a new key for each navigation, which reruns the effect below even if the same
  // link is followed twice.
  const visit = useLocation().key;
  const scroller = useRef<HTMLDivElement>(null);
  const { Content, width } = TABS[tab.key];

  // biome-ignore lint/correctness/useExhaustiveDependencies: each move to the tab begins anew, also to the same address
  useLayoutEffect(() => {
    // Runs before the browser paints, so the old position does not flash up. The same scrolling
    // div serves every tab: without the reset a new tab would open at the offset of the last. An
    // anchor whose id is not on the page also ends at the top.
    const block = anchor && document.getElementById(anchor);
    if (block) block.scrollIntoView({ block: "start" });
    else scroller.current?.scrollTo(0, 0);
  }, [anchor, tab, visit]);

  return (
    <div ref={scroller} className="relative min-w-0 flex-1 overflow-y-auto max-md:scroll-pt-12">
      <div className={classes("mx-auto px-4 pb-24 md:px-8", width)}>
        <div className="top-0 z-10 flex items-center bg-page py-1 max-md:sticky md:pt-6 md:pb-4">
          <IconButton label="返回设置" className="-ml-3 md:hidden" onClick={() => setQuery({})}>
            <ChevronLeft size={20} />
          </IconButton>
          <h2 className="font-semibold text-xl">{tab.label}</h2>
        </div>
        <Content />
      </div>
    </div>
  );
}

export default function SettingsPage() {
  const [query] = useSearchParams();
  const isPhone = useIsMobile();
  const address = readAddress(query);
  // Without replace, going back would land on the forwarding address and be sent on again.
  if (address.forward !== undefined) return <Navigate to={address.forward} replace />;
  if (isPhone && !address.isNamed) return <SettingsIndex />;

  return (
    <div className="flex h-full flex-col">
      <header className="flex h-12 shrink-0 items-center border-line border-b px-4 max-md:hidden">
        <h1 className="font-semibold text-lg">设置</h1>
      </header>
      <div className="flex min-h-0 flex-1">
        <SettingsNavigation current={address.tab.key} />
        <Tab tab={address.tab} anchor={address.anchor} />
      </div>
    </div>
  );
}
