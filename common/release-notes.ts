export interface ReleaseNote {
  version: string;
  /** yyyy-MM-dd */
  date: string;
  notes: readonly string[];
}

/** Newest first. The first row is the running version, so every release begins with a row here. */
export const RELEASE_NOTES: readonly ReleaseNote[] = [
  {
    version: "13.28.1",
    date: "2026-11-06",
    notes: ["页面打不开时会自动清理缓存并重新载入，登录状态和个人数据都会保留。"],
  },
  {
    version: "13.28.0",
    date: "2026-11-05",
    notes: ["侧边栏显示当前版本，可以随时检查更新。", "更新前会确认内容都已保存，没有保存时不会刷新页面。"],
  },
  {
    version: "13.0.0",
    date: "2026-10-19",
    notes: ["手机底部导航可以自己安排，常用功能一点就到。", "侧边栏可以调整宽度、收起，也可以拖动排序。"],
  },
  {
    version: "12.0.0",
    date: "2026-09-28",
    notes: ["待办清单新增看板和时间线两种视图。"],
  },
  {
    version: "10.0.0",
    date: "2026-09-10",
    notes: ["没有网络时也能修改待办，恢复连接后自动同步。"],
  },
  {
    version: "6.0.0",
    date: "2026-08-12",
    notes: ["添加待办时直接写日期、时间、重复和标签，会自动识别。", "待办支持重复、提醒和附件。"],
  },
  {
    version: "2.0.0",
    date: "2026-07-24",
    notes: ["新增深色外观，可以跟随系统或按时间自动切换。"],
  },
  {
    version: "1.0.0",
    date: "2026-07-12",
    notes: ["用清单、标签和子任务安排每天的待办。"],
  },
];
