import type { Editor } from "@tiptap/core";
import { useRef, useState } from "react";
import { Button, keepFocus, Popover } from "@/core/ui";
import { MORE_ACTIONS } from "./actions";
import { ActionButton, ColorPicker, FontSizeList, StyleList, useIsActive } from "./controls";

const FAMILIES = [["Arial"], ["Georgia"], ["monospace", "等宽"]];
const ALIGNMENTS = Object.entries({ left: "左", center: "居中", right: "右", justify: "两端" });
const LINE_HEIGHTS = [
  ["1.2", "紧凑"],
  ["1.5", "标准"],
  ["1.8", "宽松"],
  ["2", "双倍"],
];

export function MoreFormats({ editor, editLink }: { editor: Editor; editLink(): void }) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const isInLink = useIsActive(editor, ["link"]);
  const close = () => setOpen(false);
  const chain = () => editor.chain().focus();
  return (
    <>
      <Button
        ref={button}
        kind="quiet"
        aria-label="更多格式"
        aria-expanded={isOpen}
        onMouseDown={keepFocus}
        onClick={() => setOpen(!isOpen)}
      >
        更多
      </Button>
      {isOpen && (
        <Popover
          anchor={button}
          align="end"
          priority={80}
          label="格式与插入"
          onClose={close}
          className="w-84 p-3"
        >
          <div className="flex flex-wrap">
            {MORE_ACTIONS.map((name) => (
              <ActionButton key={name} editor={editor} name={name} onDone={close} />
            ))}
            <Button
              kind="quiet"
              aria-label="编辑链接"
              onMouseDown={keepFocus}
              onClick={() => {
                close();
                editLink();
              }}
            >
              链接
            </Button>
            {isInLink && (
              <Button
                kind="quiet"
                aria-label="移除链接"
                onMouseDown={keepFocus}
                onClick={() => chain().unsetLink().run()}
              >
                取消链接
              </Button>
            )}
          </div>
          <div className="mt-2 grid grid-cols-[auto_1fr_auto_1fr] items-center gap-2 border-line border-t pt-3 text-muted text-sm">
            文字色
            <ColorPicker
              editor={editor}
              label="文字颜色"
              initial="#333333"
              onPick={(color) => editor.commands.setColor(color)}
            />
            背景色
            <ColorPicker
              editor={editor}
              label="文字背景颜色"
              initial="#ffffff"
              onPick={(color) => editor.commands.setBackgroundColor(color)}
            />
            高亮色
            <ColorPicker
              editor={editor}
              label="高亮颜色"
              initial="#fff59d"
              onPick={(color) => editor.commands.setHighlight({ color })}
            />
            字号
            <FontSizeList editor={editor} label="文字字号" />
            字体
            <StyleList
              label="文字字体"
              choices={FAMILIES}
              set={(family) => chain().setFontFamily(family).run()}
              unset={() => chain().unsetFontFamily().run()}
            />
            对齐
            <StyleList
              label="文字对齐"
              choices={ALIGNMENTS}
              set={(side) => chain().setTextAlign(side).run()}
              unset={() => chain().unsetTextAlign().run()}
            />
            行高
            <StyleList
              label="段落行高"
              choices={LINE_HEIGHTS}
              set={(height) => chain().setLineHeight(height).run()}
              unset={() => chain().unsetLineHeight().run()}
            />
          </div>
        </Popover>
      )}
    </>
  );
}
