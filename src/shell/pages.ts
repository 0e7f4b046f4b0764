import {
  BrainCircuit,
  ChartColumn,
  LayoutDashboard,
  type LucideIcon,
  Mails,
  Puzzle,
  Settings,
  Users,
} from "lucide-react";
import { type ComponentType, createElement, use } from "react";
import { NAV_MODULES } from "./navigation";
import { UnderConstruction } from "./UnderConstruction";

export interface PageProps {
  /** The usage report covers all users. */
  aggregate?: boolean;
}

export type Page = ComponentType<PageProps> & {
  /** Fetches the page's code ahead of its first showing. */
  preload?: () => Promise<unknown>;
};

/** A page whose code is fetched once, by whoever asks first. A page that is there already shows at once. */
function page(load: () => Promise<{ default: ComponentType<PageProps> }>) {
  let code: Promise<ComponentType<PageProps>> | undefined;
  let failed = false;
  let asked = false;

  function fetchCode() {
    failed = false;
    const fetching = load().then((module) => module.default);
    fetching.then(
      // React reads these two on a promise, and then shows a settled one at once instead of suspending.
      (value) => Object.assign(fetching, { status: "fulfilled", value }),
      () => {
        failed = true;
      },
    );
    code = fetching;
    return fetching;
  }

  function codeToShow() {
    // A fetch ahead of time that failed says nothing about the network now.
    if (failed && !asked) fetchCode();
    asked = true;
    return code ?? fetchCode();
  }

  return Object.assign((props: PageProps) => createElement(use(codeToShow()), props), {
    preload: () => (code && !failed ? code : fetchCode()),
  });
}

const planned =
  (label: string, icon: LucideIcon): Page =>
  () =>
    createElement(UnderConstruction, { label, icon });

function plannedModule(key: string): Page {
  const module = NAV_MODULES.find((row) => row.key === key);
  if (!module) throw new Error(`No module has the key ${key}`);
  return planned(module.label, module.icon);
}

/** Every page by name; a module's page stands under the module's key. */
export const PAGES = {
  agent: plannedModule("agent"),
  todos: page(() => import("@/tasks/TodosPage")),
  matrix: page(() => import("@/tasks/matrix/EisenhowerMatrix")),
  calendar: plannedModule("calendar"),
  anniversaries: plannedModule("anniversaries"),
  habits: plannedModule("habits"),
  notes: page(() => import("@/notes/NotesPageV2")),
  "cloud-notes": plannedModule("cloud-notes"),
  mail: plannedModule("mail"),
  "mail-assistant": planned("邮箱助手", Mails),
  "mail-detail": planned("邮件详情", Mails),
  reading: plannedModule("reading"),
  "knowledge-bases": plannedModule("knowledge-bases"),
  knowledge: plannedModule("knowledge"),
  passwords: plannedModule("passwords"),
  settings: planned("设置", Settings),
  "usage-insights": planned("使用习惯分析", ChartColumn),
  "admin-layout": page(() => import("./admin/AdminLayout")),
  "admin-dashboard": planned("仪表盘", LayoutDashboard),
  "admin-users": planned("用户与权限", Users),
  "admin-ai": planned("平台模型", BrainCircuit),
  "admin-skills": planned("官方 Skill", Puzzle),
  login: page(() => import("./sign-in/LoginPage")),
  register: page(() => import("./sign-in/RegisterPage")),
  "admin-login": page(() => import("./sign-in/AdminLoginPage")),
  layout: page(() => import("./AppLayout")),
} satisfies Record<string, Page>;

export type PageKey = keyof typeof PAGES;
