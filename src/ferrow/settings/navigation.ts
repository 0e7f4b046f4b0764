/*
 * Builds the links between the settings pages and the address that leads back out of them. A
 * return path that safeReturnPath accepts is carried on in every link, so it survives moving from
 * page to page.
 */
import { useMemo } from "react";
import { useLocation } from "react-router";
import { useAddressKey } from "../core/address";
import { navigationConfig, safeReturnPath } from "../core/navigation";

/**
 * The slash added to both sides makes only whole path parts match: "/settings/labels/7" lies under
 * "/settings/labels", but "/settings/aim" does not lie under "/settings/ai".
 */
export function settingsNavigation(path: string, from: string | null) {
  const returnPath = safeReturnPath(from);
  const items = navigationConfig.settings.sections
    .flatMap((section) => section.items)
    .filter(({ isBackButton, disabled }) => !isBackButton && !disabled)
    .map((item) => ({
      ...item,
      href: returnPath ? `${item.url}?from=${encodeURIComponent(returnPath)}` : item.url,
      active: `${path}/`.startsWith(`${item.url}/`),
    }));
  return { items, backHref: returnPath ?? "/mail" };
}

export function useSettingsNavigation() {
  const { pathname } = useLocation();
  const from = useAddressKey("from");
  return useMemo(() => settingsNavigation(pathname, from), [pathname, from]);
}
