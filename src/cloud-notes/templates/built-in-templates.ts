/*
 * Fixed templates, offered before the personal ones.
 */
import type { CloudNoteTemplate } from "../state/state";

/**
 * The ids are words, so as React keys they cannot clash with those of saved templates, which are
 * timestamps in digits.
 */
export const BUILT_IN_CLOUD_TEMPLATES: CloudNoteTemplate[] = [
  {
    id: "meeting",
    name: "会议纪要",
    content: "## 会议主题\n\n- 时间：\n- 参与人：\n\n## 结论\n\n## 行动项\n\n- [ ] ",
  },
  {
    id: "project",
    name: "项目规划",
    content: "## 背景与目标\n\n## 里程碑\n\n- [ ] \n\n## 风险与决策\n\n## 下一步\n",
  },
  {
    id: "reading",
    name: "读书摘录",
    content: "## 书名\n\n> 摘录\n\n## 我的理解\n\n## 可行动的收获\n\n- [ ] ",
  },
  {
    id: "review",
    name: "复盘",
    content: "## 发生了什么\n\n## 做得好的\n\n## 可以改进的\n\n## 下一步\n\n- [ ] ",
  },
];
