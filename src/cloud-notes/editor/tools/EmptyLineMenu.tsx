import type { Editor } from "@tiptap/core";
import { useEditorState } from "@tiptap/react";
import { Plus } from "lucide-react";
import { Fragment, useEffect, useReducer, useRef, useState } from "react";
import { IconButton, keepFocus, MenuItem, Popover } from "@/core/ui";
import { EDITOR_TOOLBAR_ACTIONS, INSERT_MENU_GROUPS } from "./actions";

interface EmptyLineMenuProps {
  editor: Editor;
  pickImage(): void;
  pickFile?(): void;
}

function emptyLineOf({ isFocused, state: { selection } }: Editor) {
  const { parent, pos } = selection.$from;
  return isFocused && selection.empty && parent.type.name === "paragraph" && !parent.childCount ? pos : null;
}

export function EmptyLineMenu(props: EmptyLineMenuProps) {
  const { editor } = props;
  const position = useEditorState({ editor, selector: () => emptyLineOf(editor) });
  return position === null ? null : <InsertButton key={position} position={position} {...props} />;
}

function InsertButton({ editor, position, pickImage, pickFile }: EmptyLineMenuProps & { position: number }) {
  const [isOpen, toggle] = useReducer((open) => !open, false);
  const [top, setTop] = useState<number>();
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    const line = editor.view.coordsAtPos(Math.min(position, editor.state.doc.content.size));
    setTop((line.top + line.bottom) / 2 - (button.current?.offsetParent?.getBoundingClientRect().top ?? 0));
  }, [editor, position]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the focus in the text
    <div onMouseDown={keepFocus}>
      <IconButton
        ref={button}
        size="sm"
        label="空行插入内容"
        title="插入内容，或输入 /"
        aria-expanded={isOpen}
        style={{ top, visibility: top === undefined ? "hidden" : undefined }}
        className="absolute z-1 -translate-y-1/2 max-md:right-0 md:-left-7"
        onClick={toggle}
      >
        <Plus size={20} className="rounded-full border border-line-strong p-0.5" />
      </IconButton>
      {isOpen && (
        <Popover
          anchor={button}
          role="menu"
          label="插入内容"
          priority={75}
          onClose={toggle}
          className="w-64 p-1"
        >
          <p className="flex items-baseline justify-between px-2 py-1 font-medium text-sm">
            插入内容<span className="font-normal text-faint text-xs">输入 / 可快速查找</span>
          </p>
          {Object.entries(INSERT_MENU_GROUPS).map(([group, entries]) => (
            <Fragment key={group}>
              <p className="px-2 pt-1 text-faint text-xs">{group}</p>
              {entries.map(
                ([name, hint]) =>
                  (name !== "插入文件" || pickFile) && (
                    <MenuItem
                      key={name}
                      hint={hint}
                      onSelect={() => {
                        toggle();
                        if (name === "插入图片") pickImage();
                        else if (name === "插入文件") pickFile?.();
                        else EDITOR_TOOLBAR_ACTIONS[name].run(editor.chain().focus()).run();
                      }}
                    >
                      {name}
                    </MenuItem>
                  ),
              )}
            </Fragment>
          ))}
        </Popover>
      )}
    </div>
  );
}
