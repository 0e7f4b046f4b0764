import { Info, type LucideIcon, Settings, ShieldCheck, SlidersHorizontal } from "lucide-react";

export interface SettingsNavItem {
  /** The value of the page's query key `tab`. */
  key: "system" | "features" | "account" | "about";
  label: string;
  icon: LucideIcon;
}

export const SETTINGS_NAV_SECTIONS: readonly { label: string; items: readonly SettingsNavItem[] }[] = [
  {
    label: "设置",
    items: [
      { key: "system", label: "系统设置", icon: Settings },
      { key: "features", label: "功能设置", icon: SlidersHorizontal },
    ],
  },
  { label: "账号", items: [{ key: "account", label: "账号安全", icon: ShieldCheck }] },
  { label: "关于", items: [{ key: "about", label: "关于", icon: Info }] },
];
