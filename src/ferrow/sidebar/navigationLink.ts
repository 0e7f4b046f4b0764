import { type NavigationItem, safeReturnPath } from "../core/navigation";

interface Place {
  path: string;
  category: string | null;
  from: string | null;
}

/** The way back to where the settings were opened goes along from page to page. */
export function navigationLink(item: NavigationItem, { path, category, from }: Place) {
  if (item.isSettingsButton) {
    const here = category ? `${path}?category=${encodeURIComponent(category)}` : path;
    return `${item.url}?from=${encodeURIComponent(here)}`;
  }
  const returnPath = safeReturnPath(from);
  if (item.isBackButton) return returnPath ?? "/mail";
  if (!item.isSettingsPage || !from) return item.url;
  return `${item.url}?from=${returnPath ? encodeURIComponent(from) : "/mail"}`;
}
