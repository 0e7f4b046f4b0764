import { memo, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { LINE_SPACING } from "../markdown/editor-shared";
import { classes } from "../ui";
import { FileChoosers } from "./files/FileChoosers";
import { layoutHeadings } from "./headings/folding";
import { HeadingToggles } from "./headings/HeadingToggles";
import { listen } from "./listeners";
import { CommandMenu } from "./menu/CommandMenu";
import { EditorSession } from "./session";
import { LinkHint } from "./toolbar/LinkHint";
import { SelectionToolbar } from "./toolbar/SelectionToolbar";
import { Toolbar } from "./toolbar/Toolbar";
import type { CloudRichEditorProps } from "./types";
import "./note-document.css";
import "./editor.css";

function DropHint({ session }: { session: EditorSession }) {
  const isShown = useStore(session.view, (view) => view.filesOver);
  if (!isShown) return null;
  return (
    <div className="pointer-events-none absolute inset-0 z-20 flex items-center justify-center rounded-lg border-2 border-accent border-dashed bg-accent-soft/90 font-medium text-accent">
      松开即可插入图片或文件
    </div>
  );
}

/** Everything that floats around the document. None of it is drawn again by typing. */
const Surroundings = memo(function Surroundings({ session }: { session: EditorSession }) {
  return (
    <>
      <HeadingToggles session={session} />
      <DropHint session={session} />
      <SelectionToolbar session={session} />
      <LinkHint session={session} />
      <CommandMenu session={session} />
      <FileChoosers session={session} />
    </>
  );
});

/** A rich-text editor for a note's Markdown. */
export function CloudRichEditor(props: CloudRichEditorProps) {
  const {
    noteId,
    value,
    htmlValue,
    enableBlockDragging = true,
    lineSpacing,
    minHeightClass = "min-h-[60vh]",
  } = props;
  const root = useRef<HTMLDivElement>(null);
  const [session] = useState(() => new EditorSession(props));
  session.props = props;

  useLayoutEffect(() => {
    const element = root.current;
    if (!element) return;
    const listening = new AbortController();
    session.attach(element);
    listen(session, listening.signal);
    const observer = new ResizeObserver(() => layoutHeadings(session));
    observer.observe(element);
    return () => {
      observer.disconnect();
      listening.abort();
      session.detach();
    };
  }, [session]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another document or another kind of block loads anew
  useLayoutEffect(() => session.load(), [session, noteId, enableBlockDragging]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the session reads the new values itself
  useEffect(() => session.accept(), [session, value, htmlValue, enableBlockDragging]);

  const toolbar = (
    <Toolbar
      session={session}
      isCompact={props.compactToolbar}
      isAtBottom={props.toolbarPosition === "bottom"}
      canLinkTodos={!!props.createLinkedTodo}
      lineSpacing={lineSpacing}
    />
  );
  return (
    <div className="relative flex grow flex-col">
      {props.toolbarPosition !== "bottom" && toolbar}
      <div className="relative grid grow grid-cols-1">
        {/* biome-ignore lint/a11y/useSemanticElements: a text area holds no formatted text */}
        <div
          ref={root}
          id="cloud-note-rich-editor"
          role="textbox"
          tabIndex={0}
          aria-multiline
          aria-label={props.label ?? "云笔记正文"}
          aria-description="按 Esc 离开"
          contentEditable
          suppressContentEditableWarning
          data-placeholder="开始写作… 输入 / 唤起快捷命令"
          data-line-spacing={lineSpacing}
          style={{ lineHeight: lineSpacing && LINE_SPACING[lineSpacing] }}
          className={classes("cloud-rich-editor note-document", minHeightClass)}
        />
        <Surroundings session={session} />
      </div>
      {props.toolbarPosition === "bottom" && toolbar}
    </div>
  );
}
