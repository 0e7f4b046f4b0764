/**
 * Texts for a usage report in its two views. The personal set also defines the shape that the
 * aggregate set has to fill, so a key added to the first is required in the second. Texts for an
 * empty report and the general notes stand apart from both.
 */
export const PERSONAL = {
  back: { to: "/settings?tab=system", label: "返回系统设置" },
  kicker: "我的使用报告",
  title: "使用习惯分析",
  purpose: "看看自己怎样使用各个模块，找到更顺手的工作方式。",
  report: "使用概览",
  activeDays: "活跃天数",
  activeTime: "活跃时长",
  insights: "值得留意的地方",
  basis: "基于实际记录",
  noInsights: "记录还不足以形成具体建议，继续正常使用后再来看看。",
  kinds: { improve: "可以优化", strength: "保持优势", observe: "继续观察" },
  closing: "统计范围与数据管理",
};

/**
 * The object is not declared const, so its texts widen to string: the aggregate wording may
 * differ, its keys may not.
 */
export type Wording = typeof PERSONAL;

export const AGGREGATE: Wording = {
  back: { to: "/admin/dashboard", label: "返回管理仪表盘" },
  kicker: "产品体验观察",
  title: "软件使用分析",
  purpose: "从各模块的使用汇总中，发现导航和操作流程的优化机会。",
  report: "使用汇总",
  activeDays: "有使用记录的日期",
  activeTime: "合计活跃时长",
  insights: "软件流程优化线索",
  basis: "基于匿名样本",
  noInsights: "当前样本还不足以支持具体产品调整，可继续观察模块分布与使用趋势。",
  kinds: { improve: "优化机会", strength: "使用特征", observe: "继续观察" },
  closing: "统计范围与说明",
};

export const WITHOUT_DATA = {
  aggregate: {
    title: "本期还没有汇总数据",
    text: "仅汇总开启过记录的账号。记录积累后，可在这里观察各模块使用情况和需要优化的流程。",
  },
  recording: {
    title: "记录正在积累",
    text: "像平时一样使用待办、笔记、Agent 等模块，之后刷新这里查看分布和建议。",
  },
  off: {
    title: "还没有使用记录",
    text: "开启记录后，访问、点击与前台活跃时间会汇总到这里，帮助你复盘各模块的使用方式。",
  },
};

export const USUAL_NOTES = [
  "只分析开启记录后采集的数据，使用次数不等于产出或效率。",
  "点击次数与数据操作分别统计；数据操作可能包含自动保存、同步等后台活动。",
  "活跃时长是估算值，不能据此判断是否专注。",
];
