/*
 * Holds the menu's commands as data and answers two questions about them: which ones match a
 * query, and whether a word is the exact name of one. Both first drop the commands whose callback
 * the mounter did not pass. The actions only describe what to do; running them is left to others.
 */
import {
  Calendar,
  Clock,
  Code,
  File,
  Heading1,
  Heading2,
  Heading3,
  Heading4,
  Image,
  List,
  ListChecks,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Minus,
  Pilcrow,
  Quote,
  Table,
} from "lucide-react";
import type { CloudRichEditorProps } from "../types";

/**
 * The kind tells which other fields exist, and it is also the key under which a command's needs
 * are looked up.
 */
export type MenuAction =
  | { kind: "format"; tag: string; placeholder: string }
  | { kind: "list"; tag: "ul" | "ol" }
  | { kind: "task" | "table" | "linkedTodo" | "rule" | "date" | "time" | "image" | "file" };

export interface MenuCommand {
  label: string;
  hint: string;
  keywords: string;
  icon: LucideIcon;
  action: MenuAction;
}

const format = (tag: string, placeholder: string): MenuAction => ({ kind: "format", tag, placeholder });

const row = (label: string, hint: string, keywords: string, icon: LucideIcon, action: MenuAction) => ({
  label,
  hint,
  keywords,
  icon,
  action,
});

/**
 * Filtering keeps this order, so it is the order in the menu. Keywords are separated by single
 * spaces and lowercase, as the exact lookup splits them there and lowers only the typed word.
 */
const MENU_COMMANDS: MenuCommand[] = [
  row("一级标题", "大标题", "h1 title biaoti", Heading1, format("h1", "标题")),
  row("二级标题", "章节标题", "h2 subtitle biaoti", Heading2, format("h2", "标题")),
  row("三级标题", "小标题", "h3 subtitle biaoti", Heading3, format("h3", "标题")),
  row("四级标题", "段落标题", "h4 subtitle biaoti", Heading4, format("h4", "标题")),
  row("正文", "普通段落", "text paragraph zhengwen duanluo", Pilcrow, format("p", "")),
  row("无序列表", "项目符号", "list bullet liebiao", List, { kind: "list", tag: "ul" }),
  row("有序列表", "编号列表", "ordered number liebiao", ListOrdered, { kind: "list", tag: "ol" }),
  row("待办事项", "可勾选清单", "todo task daiban renwu", ListChecks, { kind: "task" }),
  row("简单表格", "插入 3 列 × 3 行表格", "table biaoge biao", Table, { kind: "table" }),
  row("创建关联待办", "同步到待办清单并关联笔记", "todo task daiban renwu todo list", ListTodo, {
    kind: "linkedTodo",
  }),
  row("引用", "突出一段话", "quote yinyong", Quote, format("blockquote", "引用")),
  row("代码块", "多行代码", "code daima", Code, format("pre", "代码")),
  row("分割线", "分隔内容", "divider line fengexian", Minus, { kind: "rule" }),
  row("插入日期", "今天的日期", "date today riqi jintian", Calendar, { kind: "date" }),
  row("插入时间", "当前日期和时间", "time now shijian xianzai", Clock, { kind: "time" }),
  row("插入图片", "上传图片到当前位置", "image photo tupian zhaopian", Image, { kind: "image" }),
  row("插入文件", "上传文件到当前位置", "file attachment fujian wenjian", File, { kind: "file" }),
];

/** What these need of the mounter. */
const NEEDS: { [Kind in MenuAction["kind"]]?: keyof CloudRichEditorProps } = {
  linkedTodo: "createLinkedTodo",
  image: "uploadImage",
  file: "uploadAttachment",
};

const offeredBy = (props: CloudRichEditorProps) =>
  MENU_COMMANDS.filter(({ action }) => {
    // Kinds without an entry are always offered.
    const need = NEEDS[action.kind];
    return !need || props[need];
  });

/**
 * Matches any part of label or keywords, and an empty query matches everything. "biao" finds the
 * four headings by "biaoti", both lists by "liebiao" and the table by "biaoge".
 */
export const commandsFor = (query: string, props: CloudRichEditorProps) =>
  offeredBy(props).filter(({ label, keywords }) =>
    `${label} ${keywords}`.toLocaleLowerCase().includes(query.toLocaleLowerCase()),
  );

/**
 * Needs a whole keyword: "h1" is a name, but "h" is not, although the search above would find it.
 * So "km/h" stays text.
 */
export const isCommandName = (word: string, props: CloudRichEditorProps) =>
  offeredBy(props).some(({ keywords }) => keywords.split(" ").includes(word.toLowerCase()));
