/*
 * Lists the admin pages in the order the sidebar shows them; `to` also serves as the React key
 * there, so no address may occur twice.
 */
import { BrainCircuit, ChartColumn, LayoutDashboard, type LucideIcon, Puzzle, Users } from "lucide-react";

export const ADMIN_NAV_ITEMS: readonly { to: string; label: string; icon: LucideIcon }[] = [
  { to: "/admin/dashboard", label: "仪表盘", icon: LayoutDashboard },
  { to: "/admin/usage", label: "使用分析", icon: ChartColumn },
  { to: "/admin/ai", label: "平台模型", icon: BrainCircuit },
  { to: "/admin/skills", label: "官方 Skill", icon: Puzzle },
  { to: "/admin/users", label: "用户与权限", icon: Users },
];
