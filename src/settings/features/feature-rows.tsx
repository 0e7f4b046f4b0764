/*
 * Maps each feature section to the content of its card on the settings page. Sections with
 * preferences of their own get menus and toggles bound to a preference name, while the others get
 * a row that links to the page where the feature is managed; mail and notes combine a link with
 * something more. The elements are built once, when the module loads, and the components in them
 * read their preferences later, when they are rendered. The Record over FeatureKey makes the
 * compiler reject a section that has no entry.
 */
import type { ReactNode } from "react";
import { SettingsLinkButton } from "../SettingsLinkButton";
import { SettingsRow } from "../SettingsRow";
import { FlomoImportPanel } from "./flomo/FlomoImportPanel";
import { PreferenceMenu, PreferenceToggle } from "./preference-rows";
import type { FeatureKey } from "./sections";
import { TaskPreferences } from "./TaskPreferences";

/**
 * Already carries a query string, so further parameters are added with "&", as in
 * "/agent?section=connectors&service=mail".
 */
const CONNECTORS = "/agent?section=connectors";
const MATRIX_VIEWS = Object.entries({ matrix: "矩阵视图", board: "看板视图" });
/**
 * The keys are the values stored in calendarDefaultView, so renaming one would orphan the choices
 * already saved. None looks like an integer, so the menu keeps the order written here.
 */
const CALENDAR_VIEWS = Object.entries({
  list: "列表",
  month: "月视图",
  week: "周视图",
  "five-day": "5天视图",
  "three-day": "三日视图",
  day: "日视图",
});
const LINE_SPACINGS = Object.entries({ compact: "紧凑", standard: "标准", relaxed: "宽松" });
const DENSITIES = Object.entries({ compact: "紧凑", comfortable: "舒适" });

/**
 * Called as a plain function while the module loads, outside any rendering, so it must not use
 * hooks itself.
 */
const linkRow = (title: string, desc: string, label: string, to: string) => (
  <SettingsRow title={title} desc={desc}>
    <SettingsLinkButton to={to} label={label} />
  </SettingsRow>
);

/** What stands in the card of each section. */
export const FEATURE_ROWS: Record<FeatureKey, ReactNode> = {
  ai: linkRow("AI 服务", "登录后由平台自动提供，也可管理关联的数据来源", "管理 AI 连接", CONNECTORS),
  todos: <TaskPreferences />,
  matrix: (
    <PreferenceMenu
      name="matrixViewMode"
      title="默认视图"
      desc="进入四象限时首先显示"
      choices={MATRIX_VIEWS}
    />
  ),
  calendar: (
    <>
      <PreferenceMenu
        name="calendarDefaultView"
        title="日历默认视图"
        desc="进入日历页面时首先显示"
        choices={CALENDAR_VIEWS}
      />
      <PreferenceToggle name="calendarShowLunar" title="显示农历" desc="在迷你月历和时间轴日期中显示农历" />
      <PreferenceToggle
        name="calendarShowTodos"
        title="在日历中显示待办"
        desc="关闭后仅隐藏日历中的待办，不影响任务数据"
      />
      <PreferenceToggle
        name="calendarShowBrazilHolidays"
        title="显示巴西法定节假日"
        desc="显示巴西全国统一的法定节假日，不包含州、市假日和可选休息日"
      />
      <PreferenceToggle
        name="calendarShowHabits"
        title="在日历中显示习惯"
        desc="关闭后仅隐藏日历中的习惯，不影响打卡数据"
      />
    </>
  ),
  anniversaries: linkRow(
    "日期与提醒",
    "每个纪念日可设置当天或提前 1、3、7 天提醒；打开应用时显示，系统通知可在纪念日页面开启",
    "管理纪念日",
    "/anniversaries",
  ),
  habits: linkRow("习惯计划", "新增或编辑习惯时可设置每天、每周或自选周几", "管理习惯", "/habits"),
  notes: (
    <>
      {linkRow("记录设置", "草稿自动保存在当前账号和设备中", "进入随手记", "/notes")}
      <FlomoImportPanel />
    </>
  ),
  "cloud-notes": (
    <PreferenceMenu
      name="cloudNoteLineSpacing"
      title="默认行距"
      desc="同步应用于富文本、源码和预览"
      choices={LINE_SPACINGS}
    />
  ),
  "knowledge-bases": linkRow(
    "知识库管理",
    "每个库独立保存源文件、Wiki 与版本记录",
    "打开知识库",
    "/knowledge-bases",
  ),
  knowledge: linkRow("知识工作流", "在知识整理中管理来源与整理流程", "管理知识", "/knowledge"),
  reading: linkRow("阅读计划", "目标、书单和进度在年度计划中统一维护", "管理计划", "/reading/year"),
  weread: linkRow(
    "微信读书连接",
    "账号连接和同步范围在连接器中管理",
    "管理连接",
    `${CONNECTORS}&service=reading`,
  ),
  mail: (
    <>
      <PreferenceMenu
        name="mailListDensity"
        title="邮件列表密度"
        desc="调整收件箱每行显示的内容间距"
        choices={DENSITIES}
      />
      {linkRow("邮箱账户与规则", "管理账户、同步和 AI 分类规则", "管理邮箱", `${CONNECTORS}&service=mail`)}
    </>
  ),
};
