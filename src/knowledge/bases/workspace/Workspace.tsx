/*
 * Lays out a base's workspace: navigation, the current view and a toolbar below. The store's
 * `view` picks the component from `VIEWS`, and the side column, tabs and toolbar change it through
 * `switchView`, so they agree without knowing one another. Side column and tabs stand in for each
 * other, depending on the screen and on `collapsed`.
 */
import {
  ListTree,
  type LucideIcon,
  PanelLeftClose,
  PanelLeftOpen,
  SlidersHorizontal,
  Trash2,
} from "lucide-react";
import { type ComponentProps, type ComponentType, Suspense } from "react";
import { classes, later, ManagementAction, ManagementToolbar, Tabs, useIsMobile } from "@/core/ui";
import { KnowledgeView } from "../articles/KnowledgeView";
import type { View } from "../rules/addresses";
import { useBases, useBasesStore, useIsBusy } from "../state/context";
import { WikiBrowser } from "../wiki/WikiBrowser";
import { SideColumn } from "./SideColumn";

/**
 * Each import sits inside a function, so a module isn't requested until `later` calls it. The
 * `Suspense` around `Shown` has no fallback, so the area stays blank while a view suspends.
 */
const MaintenancePanel = later(() => import("../maintenance/MaintenancePanel"));
const KnowledgeGraph = later(() => import("../graph/KnowledgeGraph"));
const RulesView = later(() => import("./RulesView"));
const TrashView = later(() => import("./TrashView"));

/**
 * Typed over every `View`, so a new view without a component fails to compile.
 */
const VIEWS: Record<View, ComponentType> = {
  knowledge: KnowledgeView,
  maintenance: MaintenancePanel,
  wiki: WikiBrowser,
  graph: KnowledgeGraph,
  rules: RulesView,
  trash: TrashView,
};

/**
 * `rules` and `trash` have no tab, being opened from the toolbar; while one of them is current, no
 * tab matches the value.
 */
const TABS: { value: View; label: string }[] = [
  { value: "knowledge", label: "知识库" },
  { value: "maintenance", label: "维护提醒" },
  { value: "wiki", label: "总览" },
  { value: "graph", label: "图谱" },
];

export function Workspace() {
  const { switchView } = useBasesStore();
  const view = useBases((state) => state.view);
  const collapsed = useBases((state) => state.collapsed);
  // The hook has to be the first operand. Behind `!collapsed` it would be skipped whenever the
  // column is collapsed, and React's hook order would break.
  const hasSideColumn = !useIsMobile() && !collapsed;
  // Capitalised because JSX takes a lowercase tag for an HTML element.
  const Shown = VIEWS[view];
  return (
    <div className="flex h-full flex-col">
      <div className="flex min-h-0 flex-1">
        {hasSideColumn && <SideColumn />}
        <div className="flex min-w-0 flex-1 flex-col">
          {!hasSideColumn && (
            <Tabs
              label="知识库视图"
              tabs={TABS}
              value={view}
              onChange={switchView}
              className="px-4 max-md:in-data-[mobile-keyboard-open=true]:hidden"
            />
          )}
          <div className="@container min-h-0 flex-1">
            <Suspense>
              <Shown />
            </Suspense>
          </div>
        </div>
      </div>
      <Toolbar />
    </div>
  );
}

/**
 * Stays in place whichever view is shown. Being busy blocks only the directory dialog, not
 * switching views. The side column toggle is hidden on phones, where tabs are used whatever
 * `collapsed` says.
 */
function Toolbar() {
  const { openDialog, switchView, toggleSideColumn } = useBasesStore();
  const view = useBases((state) => state.view);
  const collapsed = useBases((state) => state.collapsed);
  const isBusy = useIsBusy();
  // On phones its right end lies under the shell's round button.
  return (
    <ManagementToolbar
      label="知识库管理"
      className="flex shrink-0 gap-1 border-line border-t bg-panel px-2 max-md:pr-20 max-md:in-data-[mobile-keyboard-open=true]:hidden md:py-1"
    >
      <Action
        icon={ListTree}
        label="调整目录"
        disabled={isBusy}
        onClick={() => openDialog({ kind: "directories" })}
      />
      <Action
        icon={SlidersHorizontal}
        label="策略配置"
        active={view === "rules"}
        onClick={() => switchView("rules")}
      />
      <Action icon={Trash2} label="回收站" active={view === "trash"} onClick={() => switchView("trash")} />
      <Action
        icon={collapsed ? PanelLeftOpen : PanelLeftClose}
        label={collapsed ? "展开目录" : "收起库内目录"}
        className="max-md:hidden"
        onClick={toggleSideColumn}
      />
    </ManagementToolbar>
  );
}

/**
 * `label` stays in `rest`, so it reaches `ManagementAction` and is drawn as text too. `className`
 * is taken out so that it adds to the classes here instead of being replaced by them.
 */
const Action = ({
  icon: Icon,
  className,
  ...rest
}: ComponentProps<typeof ManagementAction> & { icon: LucideIcon }) => (
  <ManagementAction {...rest} className={classes("w-auto! gap-1.5 px-2 text-sm max-md:flex-1", className)}>
    <Icon size={16} strokeWidth={1.75} />
    {rest.label}
  </ManagementAction>
);
