import { SETTINGS_NAV_SECTIONS } from "./nav-sections";

const ITEMS = SETTINGS_NAV_SECTIONS.flatMap(({ items }) => items);

/** Names that tabs had before. The others of them, and what is no name at all, mean the system tab. */
const FORMER_FEATURE_TABS = ["preferences", "ai", "mail", "feishu"];

/** The query is the page's whole state: a tab and the id of the block to begin with, or a forward to elsewhere. */
export function readAddress(query: URLSearchParams) {
  const named = query.get("tab") ?? "";
  if (named === "integrations") {
    const service = query.get("service");
    return {
      forward: `/agent?section=connectors${service ? `&service=${encodeURIComponent(service)}` : ""}`,
    };
  }
  const key = FORMER_FEATURE_TABS.includes(named) ? "features" : named;
  const tab = ITEMS.find((item) => item.key === key) ?? (ITEMS[0] as (typeof ITEMS)[number]);
  let anchor: string | undefined;
  if (named === "sidebar") anchor = "system-navigation";
  if (tab.key === "features") anchor = `feature-${query.get("module") || named}`;
  return { tab, anchor, isNamed: named !== "" };
}
