/*
 * Shows a fixed set of links to the pages where the console is configured, as cards in one column
 * or, on wide screens, three.
 */
import { BrainCircuit, ChevronRight, Puzzle, Users } from "lucide-react";
import { Link } from "react-router";

/**
 * `to` is also the React key, so each path may stand here only once. A fourth entry would start a
 * second row on wide screens.
 */
const LINKS = [
  { to: "/admin/ai", icon: BrainCircuit, title: "平台模型", detail: "连接模型开放平台，自动配置并切换模型" },
  { to: "/admin/skills", icon: Puzzle, title: "官方 Skill", detail: "审核、上架和下架 AI 能力包" },
  { to: "/admin/users", icon: Users, title: "用户与权限", detail: "管理账号资料、角色和访问权限" },
];

/**
 * `icon` is renamed to `Icon` because JSX takes a lowercase tag for an HTML element.
 */
export const ConfigurationLinks = () => (
  <section aria-label="配置入口" className="flex flex-col gap-2">
    <h2 className="font-medium text-lg">配置中心</h2>
    <div className="grid gap-2 lg:grid-cols-3">
      {LINKS.map(({ to, icon: Icon, title, detail }) => (
        <Link
          key={to}
          to={to}
          className="flex items-center gap-3 rounded-lg bg-panel p-3 transition-colors hover:bg-hover active:bg-pressed"
        >
          <Icon size={18} strokeWidth={1.75} className="shrink-0 text-accent" />
          <span className="min-w-0 flex-1">
            <span className="block font-medium">{title}</span>
            <span className="block text-muted text-xs">{detail}</span>
          </span>
          <ChevronRight size={14} className="shrink-0 text-faint" />
        </Link>
      ))}
    </div>
  </section>
);
