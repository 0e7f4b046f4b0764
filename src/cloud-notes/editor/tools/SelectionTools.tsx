import type { Editor } from "@tiptap/core";
import { useEditorState } from "@tiptap/react";
import { BubbleMenu } from "@tiptap/react/menus";
import { Button, keepFocus } from "@/core/ui";
import { BUBBLE_ACTIONS } from "./actions";
import { ActionButton, ColorPicker, FontSizeList } from "./controls";

const PLACE = { placement: "bottom-start", offset: 8, shift: { padding: 8 } } as const;

export function SelectionTools({ editor, editLink }: { editor: Editor; editLink(): void }) {
  const hasSelection = useEditorState({ editor, selector: () => !editor.state.selection.empty });
  return (
    <BubbleMenu editor={editor} options={PLACE} className="z-20">
      {hasSelection && (
        <div
          role="toolbar"
          aria-label="选中文字格式"
          className="flex w-max max-w-[calc(100vw-48px)] flex-wrap items-center gap-0.5 rounded-lg border border-line bg-raised p-1 shadow-floating"
        >
          {BUBBLE_ACTIONS.map((name) => (
            <ActionButton key={name} editor={editor} name={name} labelPrefix="选区" />
          ))}
          <Button kind="quiet" aria-label="选区添加链接" onMouseDown={keepFocus} onClick={editLink}>
            链接
          </Button>
          <ColorPicker
            editor={editor}
            label="选区文字颜色"
            initial="#333333"
            onPick={(color) => editor.commands.setColor(color)}
          />
          <div className="w-20">
            <FontSizeList editor={editor} label="选区字号" none="字号" />
          </div>
        </div>
      )}
    </BubbleMenu>
  );
}
