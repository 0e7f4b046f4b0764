/*
 * Holds the ready note texts that are offered before the personal templates and whose names a
 * personal template may not take.
 */
import type { QuickNoteTemplate } from "../state/state";

export const BUILTIN_NOTE_TEMPLATES: readonly QuickNoteTemplate[] = [
  { id: "builtin-idea", name: "灵感", content: "💡 灵感\n\n" },
  {
    id: "builtin-meeting",
    name: "会议",
    content: "## 会议记录\n\n- 时间：\n- 参与人：\n- 结论：\n- 下一步：\n",
  },
  { id: "builtin-reading", name: "读书摘录", content: "## 读书摘录\n\n> \n\n我的想法：\n" },
  { id: "builtin-review", name: "复盘", content: "## 复盘\n\n- 做得好：\n- 可改进：\n- 下一步：\n" },
];
