import type { QuickNoteTag } from "common/notes";
import { X } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { classes, IconButton, isComposing, TextInput, useBackDismiss } from "@/core/ui";

interface NoteTagPickerProps {
  tags: QuickNoteTag[];
  select(name: string): void;
  close(): void;
  className?: string;
}

/** Buttons that open and close the picker name it in `aria-controls`. */
export const TAG_PICKER_ID = "quick-note-tag-picker";

const optionId = (index: number) => `quick-note-tag-option-${index}`;

/** Finds an existing tag by name or path. */
export function NoteTagPicker({ tags, select, close, className }: NoteTagPickerProps) {
  const [search, setSearch] = useState("");
  const [active, setActive] = useState(0);
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const latest = useRef(close);
  latest.current = close;
  useBackDismiss(true, close, 120);

  const wanted = search.trim().replace(/^#/, "").toLocaleLowerCase();
  const listed = tags.filter(({ name }) => name.toLocaleLowerCase().includes(wanted));
  const shown = Math.min(active, listed.length - 1);

  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    const onPress = (event: PointerEvent) => {
      const target = event.target as Element;
      if (box.current?.contains(target) || target.closest(`[aria-controls="${TAG_PICKER_ID}"]`)) return;
      latest.current();
    };
    document.addEventListener("pointerdown", onPress, true);
    return () => document.removeEventListener("pointerdown", onPress, true);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another search moves the option as well
  useEffect(() => {
    document.getElementById(optionId(shown))?.scrollIntoView({ block: "nearest" });
  }, [shown, search]);

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event)) return;
    if (event.key === "Escape") {
      event.preventDefault();
      event.stopPropagation();
      close();
      return;
    }
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const chosen = event.key === "Enter" ? listed[shown] : undefined;
    if (step && listed.length > 0) setActive((shown + step + listed.length) % listed.length);
    if (chosen) select(chosen.name);
    if (step || event.key === "Enter") event.preventDefault();
  }

  return (
    // On wide windows it lies over what follows, so that nothing moves when it opens.
    <div className={classes("flex min-h-0 flex-col md:relative", className)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the search field has the keys */}
      <div
        ref={box}
        id={TAG_PICKER_ID}
        onKeyDown={onKeyDown}
        className="flex max-h-72 min-h-0 flex-col rounded-lg border border-line bg-raised text-ink shadow-floating md:absolute md:top-1 md:z-20 md:w-80"
      >
        <div className="flex shrink-0 items-center gap-1 p-2">
          <TextInput
            ref={field}
            role="combobox"
            aria-label="搜索已有标签"
            aria-expanded
            aria-controls="quick-note-tag-options"
            aria-activedescendant={listed.length > 0 ? optionId(shown) : undefined}
            autoComplete="off"
            placeholder="搜索标签或路径…"
            value={search}
            onChange={(event) => {
              setSearch(event.target.value);
              setActive(0);
            }}
          />
          <IconButton label="关闭标签选择" onClick={close}>
            <X size={16} />
          </IconButton>
        </div>
        <div
          id="quick-note-tag-options"
          role="listbox"
          aria-label="选择已有标签"
          className="min-h-0 flex-1 overflow-y-auto px-2"
        >
          {listed.map((tag, index) => (
            <TagOption
              key={tag.name}
              tag={tag}
              id={optionId(index)}
              active={index === shown}
              onPick={() => select(tag.name)}
            />
          ))}
          {listed.length === 0 && (
            <div className="py-6 text-center text-sm">
              <p className="text-muted">{tags.length > 0 ? "没有匹配的标签" : "还没有标签"}</p>
              <p className="mt-1 text-faint text-xs">在正文输入 #标签名 即可创建</p>
            </div>
          )}
        </div>
        <div className="flex shrink-0 justify-between gap-2 border-line border-t px-4 py-2 text-faint text-xs">
          <span>{listed.length} 个标签</span>
          <span className="max-md:hidden">↑↓ 选择 · Enter 插入 · Esc 关闭</span>
        </div>
      </div>
    </div>
  );
}

interface TagOptionProps {
  tag: QuickNoteTag;
  id: string;
  active: boolean;
  onPick(): void;
}

function TagOption({ tag: { name, count }, id, active, onPick }: TagOptionProps) {
  const segments = name.split("/");
  const leaf = segments.pop();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search field has the keys
    // biome-ignore lint/a11y/useFocusableInteractive: the search field keeps the focus
    <div
      id={id}
      role="option"
      aria-selected={active}
      aria-label={`#${name}`}
      title={`#${name}`}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onPick}
      className={classes(
        "flex min-h-8 cursor-pointer items-center gap-2 rounded-md px-2 py-1 text-sm max-md:min-h-11",
        active ? "bg-accent-soft text-accent" : "hover:bg-hover",
      )}
    >
      <span className="min-w-0 flex-1">
        <span className="block truncate">{leaf}</span>
        {segments.length > 0 && (
          <span className="block truncate text-faint text-xs">{segments.join(" / ")}</span>
        )}
      </span>
      {count > 0 && <span className="text-faint text-xs tabular-nums">{count}</span>}
    </div>
  );
}
