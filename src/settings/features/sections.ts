interface FeatureSectionRow {
  /** Mostly the key of a module; "ai" and "weread" have no module of their own. */
  moduleKey: string;
  title: string;
  desc: string;
}

/** The sections of the features tab, in the order of the page. */
export const FEATURE_SECTIONS = [
  { moduleKey: "ai", title: "Agent", desc: "模型服务与关联数据来源" },
  { moduleKey: "todos", title: "待办清单", desc: "默认范围、排序、提醒与智能清单" },
  { moduleKey: "matrix", title: "四象限", desc: "设置任务象限页的默认呈现方式" },
  { moduleKey: "calendar", title: "日历", desc: "默认视图与叠加显示内容" },
  { moduleKey: "anniversaries", title: "纪念日", desc: "公历与农历日期、每年重复与提前提醒" },
  { moduleKey: "habits", title: "习惯", desc: "频率与目标按每个习惯分别管理" },
  { moduleKey: "notes", title: "随手记", desc: "快速记录、草稿与标签" },
  { moduleKey: "cloud-notes", title: "云笔记", desc: "编辑与阅读显示偏好" },
  { moduleKey: "knowledge-bases", title: "知识库", desc: "源文件、Wiki 与整理规则" },
  { moduleKey: "knowledge", title: "知识整理", desc: "采集来源、整理与知识工作流" },
  { moduleKey: "reading", title: "年度计划", desc: "阅读目标与年度书单" },
  { moduleKey: "weread", title: "微信读书", desc: "书架、进度、划线与想法同步" },
  { moduleKey: "mail", title: "邮箱", desc: "列表密度、邮箱账户与自动化规则" },
] as const satisfies readonly FeatureSectionRow[];

export type FeatureKey = (typeof FEATURE_SECTIONS)[number]["moduleKey"];
