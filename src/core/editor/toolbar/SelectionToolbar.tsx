import { Baseline, Bold, Highlighter, Italic, Link, RemoveFormatting, Strikethrough } from "lucide-react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { LAYERS } from "../../ui";
import type { EditorSession } from "../session";
import { HIGHLIGHT, promptForLink, runCommand } from "./commands";
import { ColorButton, ToolButton } from "./ToolButton";

/** Formats for the selected text, right above it. */
export function SelectionToolbar({ session }: { session: EditorSession }) {
  const position = useStore(session.view, (view) => view.selectionToolbar);
  const formats = useStore(session.view, (view) => view.formats);
  if (!position) return null;

  const format = (label: string, command: "bold" | "italic" | "strikeThrough", icon: typeof Bold) => (
    <ToolButton
      size="sm"
      label={label}
      icon={icon}
      active={formats.includes(command)}
      onClick={() => runCommand(session, command)}
    />
  );
  return createPortal(
    <div
      role="toolbar"
      aria-label="选中文字"
      data-editor-floating
      data-popover
      style={{ ...position, zIndex: LAYERS.popover.zIndex }}
      className="fixed flex gap-1 rounded-lg border border-line bg-raised p-1 shadow-floating max-md:-mt-4 max-md:right-2 max-md:left-2! max-md:justify-between"
    >
      {format("加粗选中文字", "bold", Bold)}
      {format("斜体选中文字", "italic", Italic)}
      {format("删除线", "strikeThrough", Strikethrough)}
      <ColorButton
        size="sm"
        label="字体颜色"
        icon={Baseline}
        onPick={(color) => runCommand(session, "foreColor", color)}
      />
      <ToolButton
        size="sm"
        label="高亮选中文字"
        icon={Highlighter}
        onClick={() => runCommand(session, "hiliteColor", HIGHLIGHT)}
      />
      <ToolButton size="sm" label="添加链接" icon={Link} onClick={() => promptForLink(session)} />
      <ToolButton
        size="sm"
        label="清除格式"
        icon={RemoveFormatting}
        onClick={() => runCommand(session, "removeFormat")}
      />
    </div>,
    document.body,
  );
}
