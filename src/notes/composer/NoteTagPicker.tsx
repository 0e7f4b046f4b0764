import type { QuickNoteTag } from "common/notes";
import { typedTag } from "common/tag-paths";
import { X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import {
  classes,
  IconButton,
  LAYERS,
  ListBox,
  ListOption,
  TextInput,
  useBackDismiss,
  useListBox,
  usePressOutside,
} from "@/core/ui";

interface NoteTagPickerProps {
  tags: QuickNoteTag[];
  select(name: string): void;
  close(): void;
  className?: string;
}

/** Buttons that open and close the picker name it in `aria-controls`. */
export const TAG_PICKER_ID = "quick-note-tag-picker";

/** Finds an existing tag by name or path. */
export function NoteTagPicker({ tags, select, close, className }: NoteTagPickerProps) {
  const [search, setSearch] = useState("");
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  useBackDismiss(true, close, LAYERS.picker.priority);
  usePressOutside(box, true, close, `[aria-controls="${TAG_PICKER_ID}"]`);

  const wanted = typedTag(search).toLocaleLowerCase();
  const listed = tags.filter(({ name }) => name.toLocaleLowerCase().includes(wanted));
  const list = useListBox({
    id: "quick-note-tag-options",
    optionIdPrefix: "quick-note-tag-option-",
    count: listed.length,
    query: search,
    ignoresPointer: true,
    onChoose(index) {
      const tag = listed[index];
      if (tag) select(tag.name);
    },
  });

  useEffect(() => field.current?.focus({ preventScroll: true }), []);

  return (
    // On wide windows it lies over what follows, so that nothing moves when it opens.
    <div className={classes("flex min-h-0 flex-col md:relative", className)}>
      <div
        ref={box}
        id={TAG_PICKER_ID}
        className="flex max-h-72 min-h-0 flex-col rounded-lg border border-line bg-raised text-ink shadow-floating md:absolute md:top-1 md:z-20 md:w-80"
      >
        <div className="flex shrink-0 items-center gap-1 p-2">
          <TextInput
            ref={field}
            {...list.field}
            aria-label="搜索已有标签"
            placeholder="搜索标签或路径…"
            value={search}
            onChange={(event) => {
              setSearch(event.target.value);
              list.activate(0);
            }}
          />
          <IconButton label="关闭标签选择" onClick={close}>
            <X size={16} />
          </IconButton>
        </div>
        <ListBox list={list} label="选择已有标签" className="min-h-0 flex-1 overflow-y-auto px-2">
          {listed.map((tag, index) => (
            <TagOption key={tag.name} tag={tag} index={index} />
          ))}
          {listed.length === 0 && (
            <div className="py-6 text-center text-sm">
              <p className="text-muted">{tags.length > 0 ? "没有匹配的标签" : "还没有标签"}</p>
              <p className="mt-1 text-faint text-xs">在正文输入 #标签名 即可创建</p>
            </div>
          )}
        </ListBox>
        <div className="flex shrink-0 justify-between gap-2 border-line border-t px-4 py-2 text-faint text-xs">
          <span>{listed.length} 个标签</span>
          <span className="max-md:hidden">↑↓ 选择 · Enter 插入 · Esc 关闭</span>
        </div>
      </div>
    </div>
  );
}

function TagOption({ tag: { name, count }, index }: { tag: QuickNoteTag; index: number }) {
  const segments = name.split("/");
  const leaf = segments.pop();
  return (
    <ListOption
      index={index}
      aria-label={`#${name}`}
      title={`#${name}`}
      className="py-1 text-sm aria-selected:text-accent"
    >
      <span className="min-w-0 flex-1">
        <span className="block truncate">{leaf}</span>
        {segments.length > 0 && (
          <span className="block truncate text-faint text-xs">{segments.join(" / ")}</span>
        )}
      </span>
      {count > 0 && <span className="text-faint text-xs tabular-nums">{count}</span>}
    </ListOption>
  );
}
