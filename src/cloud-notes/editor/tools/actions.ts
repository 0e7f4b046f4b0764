import type { ChainedCommands } from "@tiptap/core";
import {
  Bold,
  Italic,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Redo2,
  Table,
  Undo2,
} from "lucide-react";

export type Command = (chain: ChainedCommands) => ChainedCommands;

export interface ToolbarAction {
  face: LucideIcon | string;
  run: Command;
  /** The mark or node, with its attributes, in which the button shows as pressed. */
  activeIn?: [string, object?];
}

const heading = (level: 1 | 2 | 3 | 4): ToolbarAction => ({
  face: `H${level}`,
  run: (chain) => chain.toggleHeading({ level }),
  activeIn: ["heading", { level }],
});

export const EDITOR_TOOLBAR_ACTIONS = {
  撤销: { face: Undo2, run: (chain) => chain.undo() },
  重做: { face: Redo2, run: (chain) => chain.redo() },
  加粗: { face: Bold, run: (chain) => chain.toggleBold(), activeIn: ["bold"] },
  斜体: { face: Italic, run: (chain) => chain.toggleItalic(), activeIn: ["italic"] },
  下划线: { face: "U", run: (chain) => chain.toggleUnderline(), activeIn: ["underline"] },
  删除线: { face: "S", run: (chain) => chain.toggleStrike(), activeIn: ["strike"] },
  行内代码: { face: "</>", run: (chain) => chain.toggleCode(), activeIn: ["code"] },
  一级标题: heading(1),
  二级标题: heading(2),
  三级标题: heading(3),
  四级标题: heading(4),
  无序列表: { face: List, run: (chain) => chain.toggleBulletList(), activeIn: ["bulletList"] },
  有序列表: { face: ListOrdered, run: (chain) => chain.toggleOrderedList(), activeIn: ["orderedList"] },
  待办清单: { face: ListTodo, run: (chain) => chain.toggleTaskList(), activeIn: ["taskList"] },
  引用: { face: "❝", run: (chain) => chain.toggleBlockquote(), activeIn: ["blockquote"] },
  代码块: { face: "{}", run: (chain) => chain.toggleCodeBlock(), activeIn: ["codeBlock"] },
  分隔线: { face: "—", run: (chain) => chain.setHorizontalRule() },
  高亮: { face: "▧", run: (chain) => chain.toggleHighlight({ color: "#fff59d" }), activeIn: ["highlight"] },
  插入表格: { face: Table, run: (chain) => chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }) },
} satisfies Record<string, ToolbarAction>;

export type ActionName = keyof typeof EDITOR_TOOLBAR_ACTIONS;

export const FREQUENT_TOOLBAR_ACTIONS: ActionName[][] = [
  ["撤销", "重做"],
  ["加粗", "斜体"],
  ["一级标题", "二级标题", "三级标题", "四级标题"],
  ["无序列表", "有序列表", "待办清单"],
  ["插入表格"],
];
export const MORE_ACTIONS: ActionName[] = [
  "下划线",
  "删除线",
  "行内代码",
  "引用",
  "代码块",
  "分隔线",
  "高亮",
];
export const BUBBLE_ACTIONS: ActionName[] = ["加粗", "斜体", "下划线", "删除线", "高亮", "行内代码"];

export const TABLE_ACTIONS = [
  ["前插行", "addRowBefore"],
  ["后插行", "addRowAfter"],
  ["删行", "deleteRow"],
  ["前插列", "addColumnBefore"],
  ["后插列", "addColumnAfter"],
  ["删列", "deleteColumn"],
  ["合并单元格", "mergeCells"],
  ["拆分单元格", "splitCell"],
  ["切换标题行", "toggleHeaderRow"],
  ["切换标题列", "toggleHeaderColumn"],
  ["切换标题单元格", "toggleHeaderCell"],
  ["删除表格", "deleteTable"],
] as const;

export const INSERT_MENU_GROUPS = {
  文字结构: [
    ["一级标题", "章节标题"],
    ["二级标题", "小节标题"],
    ["三级标题", "段落标题"],
    ["引用", "突出一段引文"],
    ["代码块", "保留代码格式"],
  ],
  列表: [
    ["无序列表", "项目符号"],
    ["有序列表", "按顺序编号"],
    ["待办清单", "可勾选事项"],
  ],
  插入: [
    ["插入表格", "三列三行"],
    ["分隔线", "区分内容段落"],
    ["插入图片", "上传图片"],
    ["插入文件", "添加附件"],
  ],
} as const;

const runOf = (name: ActionName): Command => EDITOR_TOOLBAR_ACTIONS[name].run;

export const CLOUD_SLASH_ITEMS: { id: string; label: string; hint: string; run: Command }[] = [
  { id: "heading1", label: "一级标题", hint: "大标题", run: (chain) => chain.setHeading({ level: 1 }) },
  { id: "heading2", label: "二级标题", hint: "小标题", run: (chain) => chain.setHeading({ level: 2 }) },
  { id: "heading3", label: "三级标题", hint: "段落标题", run: (chain) => chain.setHeading({ level: 3 }) },
  { id: "bullet", label: "无序列表", hint: "项目符号", run: runOf("无序列表") },
  { id: "ordered", label: "有序列表", hint: "数字编号", run: runOf("有序列表") },
  { id: "tasks", label: "待办清单", hint: "可勾选", run: runOf("待办清单") },
  { id: "quote", label: "引用", hint: "引用文字", run: runOf("引用") },
  { id: "code", label: "代码块", hint: "多行代码", run: runOf("代码块") },
  { id: "rule", label: "分隔线", hint: "分隔内容", run: runOf("分隔线") },
  { id: "table", label: "表格", hint: "三列三行", run: runOf("插入表格") },
];
