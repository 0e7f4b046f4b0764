import { Clock, type LucideIcon, Monitor, Moon, Sun } from "lucide-react";
import type { ThemeMode } from "@/core/theme";

interface ThemeModeChoice {
  mode: ThemeMode;
  title: string;
  description: string;
  icon: LucideIcon;
}

export const THEME_MODE_CHOICES: readonly ThemeModeChoice[] = [
  { mode: "light", title: "浅色", description: "始终使用明亮外观", icon: Sun },
  { mode: "dark", title: "深色", description: "始终使用深色外观", icon: Moon },
  { mode: "system", title: "跟随系统", description: "与设备外观保持一致", icon: Monitor },
  { mode: "auto", title: "按时间自动", description: "在设定时段切换深色", icon: Clock },
];
