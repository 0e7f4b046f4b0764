import {
  Bold,
  Code,
  Heading1,
  Heading2,
  Heading3,
  Heading4,
  Italic,
  Link,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Minus,
  Quote,
} from "lucide-react";

export interface Insertion {
  before: string;
  after?: string;
  placeholder?: string;
}

export interface SourceTool extends Insertion {
  label: string;
  icon: LucideIcon;
}

export interface TextRange {
  start: number;
  end: number;
}

const H1 = { label: "一级标题", icon: Heading1, before: "# ", placeholder: "标题" };
const H2 = { label: "二级标题", icon: Heading2, before: "## ", placeholder: "标题" };
const H3 = { label: "三级标题", icon: Heading3, before: "### ", placeholder: "标题" };
const H4 = { label: "四级标题", icon: Heading4, before: "#### ", placeholder: "标题" };
const BULLETS = { label: "无序列表", icon: List, before: "- ", placeholder: "列表项" };
const NUMBERS = { label: "有序列表", icon: ListOrdered, before: "1. ", placeholder: "列表项" };
const TASK = { label: "待办", icon: ListTodo, before: "- [ ] ", placeholder: "待办事项" };
const QUOTE = { label: "引用", icon: Quote, before: "> ", placeholder: "引用" };
const BOLD = { label: "粗体", icon: Bold, before: "**", after: "**" };
const ITALIC = { label: "斜体", icon: Italic, before: "*", after: "*" };
const CODE = { label: "代码", icon: Code, before: "`", after: "`", placeholder: "代码" };
const LINK = { label: "链接", icon: Link, before: "[", after: "](https://)", placeholder: "链接文字" };

export const SOURCE_TOOLS: SourceTool[] = [
  H1,
  H2,
  H3,
  H4,
  BOLD,
  ITALIC,
  BULLETS,
  NUMBERS,
  TASK,
  QUOTE,
  CODE,
  LINK,
];

/** With Control or Command. */
export const SOURCE_SHORTCUTS: Record<string, Insertion> = { b: BOLD, i: ITALIC, k: LINK };

const SOURCE_BLOCK_COMMANDS: (SourceTool & { hint: string; keywords: string })[] = [
  { ...H1, hint: "大标题", keywords: "h1 title biaoti" },
  { ...H2, hint: "章节标题", keywords: "h2 subtitle biaoti" },
  { ...H3, hint: "小标题", keywords: "h3 subtitle biaoti" },
  { ...H4, hint: "段落标题", keywords: "h4 subtitle biaoti" },
  { ...BULLETS, hint: "项目符号", keywords: "list bullet liebiao" },
  { ...NUMBERS, hint: "编号列表", keywords: "ordered number liebiao" },
  { ...TASK, label: "待办事项", hint: "可勾选清单", keywords: "todo task daiban" },
  { ...QUOTE, hint: "突出一段话", keywords: "quote yinyong" },
  { ...CODE, label: "代码块", before: "```\n", after: "\n```", hint: "多行代码", keywords: "code daima" },
  {
    label: "分割线",
    icon: Minus,
    before: "",
    placeholder: "---",
    hint: "分隔内容",
    keywords: "divider line fengexian",
  },
];

export const matchSlashCommands = (query: string) =>
  SOURCE_BLOCK_COMMANDS.filter(({ label, keywords }) => `${label} ${keywords}`.includes(query));

/** The command that is being typed before the caret. A slash behind a Latin letter or a digit is text: "5/1", "km/h". */
export function detectSlashQuery(text: string, caret: number): (TextRange & { query: string }) | null {
  let from = caret;
  while (from > 0 && /\S/.test(text.charAt(from - 1))) from -= 1;
  const run = text.slice(from, caret);
  const slash = run.indexOf("/");
  if (slash < 0 || /[a-z\d]/i.test(run.charAt(slash - 1))) return null;
  return { start: from + run.lastIndexOf("/"), end: caret, query: run.slice(slash + 1).toLowerCase() };
}
