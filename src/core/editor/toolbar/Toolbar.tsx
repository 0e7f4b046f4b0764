import {
  Baseline,
  Bold,
  Code,
  Heading1,
  Heading2,
  Heading3,
  Heading4,
  Highlighter,
  Image,
  Italic,
  Link,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Paperclip,
  Quote,
  Redo2,
  Rows4,
  Strikethrough,
  Table,
  Undo2,
} from "lucide-react";
import { memo } from "react";
import { useStore } from "zustand";
import type { LineSpacing } from "../../markdown/editor-shared";
import { classes, Select } from "../../ui";
import { convertToLinkedTodo } from "../menu/linked-todo";
import type { EditorSession } from "../session";
import { HIGHLIGHT, promptForLink, runCommand, type ToolbarCommand } from "./commands";
import { ColorButton, ToolButton } from "./ToolButton";

type Tool = [label: string, command: ToolbarCommand, icon: LucideIcon];

const HISTORY: Tool[] = [
  ["撤销", "undo", Undo2],
  ["重做", "redo", Redo2],
];
const LARGE_HEADINGS: Tool[] = [
  ["一级标题", "h1", Heading1],
  ["二级标题", "h2", Heading2],
];
const SMALL_HEADINGS: Tool[] = [
  ["三级标题", "h3", Heading3],
  ["四级标题", "h4", Heading4],
];
const FORMATS: Tool[] = [
  ["粗体", "bold", Bold],
  ["斜体", "italic", Italic],
  ["删除线", "strikeThrough", Strikethrough],
  ["无序列表", "ul", List],
  ["有序列表", "ol", ListOrdered],
  ["引用", "blockquote", Quote],
];

const SPACINGS: [LineSpacing, string][] = [
  ["compact", "紧凑"],
  ["standard", "标准"],
  ["relaxed", "宽松"],
];

const Divider = () => <span aria-hidden className="mx-1 h-4 w-px shrink-0 bg-line-strong" />;

function Tools({ session, tools }: { session: EditorSession; tools: Tool[] }) {
  const formats = useStore(session.view, (view) => view.formats);
  return tools.map(([label, command, icon]) => (
    <ToolButton
      key={command}
      label={label}
      icon={icon}
      active={HISTORY.some(([, name]) => name === command) ? undefined : formats.includes(command)}
      onClick={() => runCommand(session, command)}
    />
  ));
}

/** What only the full toolbar inserts and colours. */
function InsertTools({ session, canLink }: { session: EditorSession; canLink: boolean }) {
  const isConverting = useStore(session.view, (view) => view.convertingTodo);
  const { uploadImage, uploadAttachment } = session.props;
  return (
    <>
      <Tools session={session} tools={[["代码块", "pre", Code]]} />
      <ToolButton label="链接" icon={Link} onClick={() => promptForLink(session)} />
      {canLink && (
        <ToolButton
          label="转为待办并关联笔记"
          icon={ListTodo}
          disabled={isConverting}
          onClick={() => void convertToLinkedTodo(session)}
        />
      )}
      <ToolButton label="插入表格" icon={Table} onClick={() => runCommand(session, "table")} />
      {uploadImage && (
        <ToolButton label="插入图片" icon={Image} onClick={() => session.chooseFile("image")} />
      )}
      {uploadAttachment && (
        <ToolButton label="插入文件" icon={Paperclip} onClick={() => session.chooseFile("file")} />
      )}
      <ColorButton
        label="字体颜色"
        icon={Baseline}
        onPick={(color) => runCommand(session, "foreColor", color)}
      />
      <ToolButton
        label="高亮"
        icon={Highlighter}
        onClick={() => runCommand(session, "hiliteColor", HIGHLIGHT)}
      />
    </>
  );
}

interface ToolbarProps {
  session: EditorSession;
  isCompact?: boolean;
  isAtBottom: boolean;
  canLinkTodos: boolean;
  lineSpacing?: LineSpacing;
}

export const Toolbar = memo(function Toolbar(props: ToolbarProps) {
  const { session, isCompact, isAtBottom, canLinkTodos, lineSpacing } = props;
  const isDense = lineSpacing === "compact";
  const canSpace = session.props.onLineSpacingChange !== undefined;
  return (
    <div
      role="toolbar"
      aria-label="文字格式"
      className={classes(
        "sticky z-10 flex items-center overflow-x-auto bg-page py-1 [scrollbar-width:none] max-md:justify-between",
        isAtBottom ? "-mx-2 bottom-0" : "top-0 border-line border-b",
      )}
    >
      {!isCompact && <Tools session={session} tools={HISTORY} />}
      {!isCompact && <Divider />}
      <Tools session={session} tools={LARGE_HEADINGS} />
      {!isCompact && <Tools session={session} tools={SMALL_HEADINGS} />}
      <Tools session={session} tools={FORMATS} />
      {!isCompact && <InsertTools session={session} canLink={canLinkTodos} />}
      {canSpace && <Divider />}
      {canSpace && isCompact && (
        <ToolButton
          label="紧凑布局"
          icon={Rows4}
          active={isDense}
          onClick={() => session.props.onLineSpacingChange?.(isDense ? "standard" : "compact")}
        />
      )}
      {canSpace && !isCompact && (
        <Select
          look="quiet"
          aria-label="调整行距"
          title="调整行距"
          value={lineSpacing}
          onChange={(event) => session.props.onLineSpacingChange?.(event.target.value as LineSpacing)}
          className="shrink-0 text-muted text-sm hover:text-ink"
        >
          {SPACINGS.map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      )}
    </div>
  );
});
