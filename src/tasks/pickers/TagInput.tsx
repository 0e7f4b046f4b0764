import { typedTag } from "common/tag-paths";
import { type KeyboardEvent, useRef, useState } from "react";
import { useWhenGone } from "@/core/saving";
import {
  Chip,
  classes,
  isComposing,
  LAYERS,
  ListBox,
  ListOption,
  Popover,
  useBackDismiss,
  useListBox,
} from "@/core/ui";

interface TagInputProps {
  tags: string[];
  suggestions?: string[];
  onChange(tags: string[]): void;
  placeholder?: string;
  maxTags?: number;
  size?: "sm" | "md";
}

const MOST_SUGGESTIONS = 6;

/** A list of tags as chips with a field for one more. Enter or a comma adds it. */
export function TagInput({
  tags,
  suggestions = [],
  onChange,
  placeholder = "输入标签，回车确认",
  maxTags = 10,
  size = "md",
}: TagInputProps) {
  const [text, setText] = useState("");
  /** The text as it is by now. Leaving the field and closing what it stands in can be one act. */
  const latest = useRef("");
  function write(typed: string) {
    latest.current = typed;
    setText(typed);
  }
  const [isOpen, setOpen] = useState(false);
  const control = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);

  const wanted = typedTag(text).toLowerCase();
  const visible = suggestions
    .filter((tag) => !tags.includes(tag) && tag.toLowerCase().includes(wanted))
    .slice(0, MOST_SUGGESTIONS);
  const isListShown = isOpen && visible.length > 0;
  const list = useListBox({
    count: isListShown ? visible.length : 0,
    isShown: isListShown,
    startsInactive: true,
    ignoresPointer: true,
    onChoose: (index) => add(visible[index] ?? text),
  });

  function dismiss() {
    setOpen(false);
    write("");
  }
  useBackDismiss(isListShown, dismiss, LAYERS.suggestions.priority);

  function add(...candidates: string[]) {
    const added = new Set(candidates.map((tag) => tag.trim()).filter((tag) => tag && !tags.includes(tag)));
    const next = [...tags, ...added].slice(0, maxTags);
    if (next.length <= tags.length) return;
    onChange(next);
    write("");
    list.activate(-1);
  }

  /** A Chinese keyboard writes its comma as text, and pasted text may bring several. */
  function addAtCommas(typed: string) {
    if (/[,，]/.test(typed)) add(...typed.split(/[,，]/).map(typedTag));
  }

  // A tag that was typed and not confirmed is meant all the same, whether its field is left or goes away.
  useWhenGone(() => add(typedTag(latest.current)));

  function onKeyDown(event: KeyboardEvent) {
    // Neither Enter nor the Escape that empties the field is for the form around it, even if it ends a composition.
    if (event.key === "Enter" || (event.key === "Escape" && text)) event.preventDefault();
    if (isComposing(event)) return;
    if (event.key === "Enter" || event.key === ",") {
      event.preventDefault();
      add(visible[list.active] ?? typedTag(text));
    } else if (event.key === "Backspace" && !text && tags.length > 0) {
      onChange(tags.slice(0, -1));
    } else if (event.key === "Escape") {
      dismiss();
    } else {
      list.field.onKeyDown(event);
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press beside the field is a press on the field
    <div
      ref={control}
      className={classes(
        "flex w-full cursor-text flex-wrap items-center gap-1 rounded-md border border-line-strong bg-raised transition-colors focus-within:border-accent focus-within:outline-2 focus-within:outline-accent/25 hover:border-faint max-md:min-h-11",
        size === "sm" ? "min-h-7 px-1.5 py-0.5 text-sm" : "min-h-8 px-2 py-1 text-base",
      )}
      // Presses on the suggestions arrive here too and must not take the focus either.
      onMouseDown={(event) => {
        if ((event.target as Element).closest("button, input")) return;
        event.preventDefault();
        field.current?.focus();
      }}
    >
      {tags.map((tag) => (
        <Chip
          key={tag}
          className="max-md:h-8 max-md:pl-2.5 max-md:text-sm [&>button]:max-md:grid [&>button]:max-md:size-8 [&>button]:max-md:place-items-center"
          removeLabel={`删除标签 ${tag}`}
          onRemove={() => onChange(tags.filter((other) => other !== tag))}
        >
          {tag}
        </Chip>
      ))}
      <input
        ref={field}
        {...list.field}
        aria-label="标签"
        aria-autocomplete="list"
        data-takes-escape={text !== "" || undefined}
        className="min-w-16 flex-1 bg-transparent outline-none"
        placeholder={tags.length === 0 ? placeholder : undefined}
        value={text}
        onFocus={() => setOpen(true)}
        onBlur={(event) => {
          setOpen(false);
          add(typedTag(event.target.value));
        }}
        onChange={(event) => {
          setOpen(true);
          list.activate(-1);
          write(event.target.value);
          if (!(event.nativeEvent as InputEvent).isComposing) addAtCommas(event.target.value);
        }}
        onCompositionEnd={(event) => addAtCommas(event.currentTarget.value)}
        onKeyDown={onKeyDown}
      />
      {isListShown && (
        <Popover
          anchor={control}
          onClose={() => setOpen(false)}
          priority={LAYERS.suggestions.priority - 1}
          role="group"
        >
          <ListBox list={list} label="标签建议" className="min-w-48 max-w-72 p-1">
            {visible.map((tag, index) => (
              <ListOption key={tag} index={index} className="text-sm">
                <span className="truncate">{tag}</span>
              </ListOption>
            ))}
          </ListBox>
        </Popover>
      )}
    </div>
  );
}
