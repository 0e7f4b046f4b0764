import type { CloudNoteTag } from "common/cloud-notes";
import { typedTag } from "common/tag-paths";
import { cutText } from "common/text";
import { useRef, useState } from "react";
import { useWhenGone } from "@/core/saving";
import { Chip, isComposing, keepFocus, MenuItem } from "@/core/ui";

const MOST_TAGS = 20;
const cleaned = (text: string) => cutText(typedTag(text), 30);

interface CloudNoteTagChipsProps {
  tags: string[];
  options: CloudNoteTag[];
  change(tags: string[]): void;
}

export function CloudNoteTagChips({ tags, options, change }: CloudNoteTagChipsProps) {
  const [text, setText] = useState("");
  const wanted = text.trim().toLowerCase();
  const suggestions = options
    .filter(({ name }) => !tags.includes(name) && name.toLowerCase().includes(wanted))
    .slice(0, 6);

  function add(typed: string) {
    const tag = cleaned(typed);
    if (tag && !tags.includes(tag) && tags.length < MOST_TAGS) change([...tags, tag]);
    setText("");
  }

  // Half a tag counts as typed, whether its field is left or goes away with all around it.
  const box = useRef<HTMLDivElement>(null);
  useWhenGone(() => add(text));

  return (
    <div ref={box} className="relative min-w-0 flex-1">
      <div className="flex flex-wrap items-center gap-1">
        {tags.map((tag) => (
          <Chip
            key={tag}
            tone="accent"
            removeLabel={`移除标签${tag}`}
            onRemove={() => change(tags.filter((other) => other !== tag))}
          >
            #{tag}
          </Chip>
        ))}
        <input
          aria-label="添加标签"
          placeholder={tags.length > 0 ? "添加" : "添加标签"}
          className="h-7 w-16 flex-1 bg-transparent text-sm outline-none placeholder:text-faint max-md:h-11"
          value={text}
          onChange={({ target }) => setText(target.value)}
          onBlur={({ target, relatedTarget }) => {
            // The window may have lost the focus, and not the field.
            if (target !== document.activeElement && !box.current?.contains(relatedTarget)) add(target.value);
          }}
          onKeyDown={(event) => {
            if (isComposing(event) || (event.key !== "Enter" && event.key !== ",")) return;
            event.preventDefault();
            add(text);
          }}
        />
      </div>
      {wanted && (
        <div
          role="menu"
          aria-label="标签建议"
          // Above a note they lie over its text, which would move under the press that closes them.
          className="absolute inset-x-0 top-full z-20 mt-1 rounded-md border border-line bg-raised p-1 shadow-floating in-data-popover:static in-data-popover:shadow-none"
          onMouseDown={keepFocus}
        >
          {suggestions.map(({ name, count }) => (
            <MenuItem key={name} hint={count} onSelect={() => add(name)}>
              #{name}
            </MenuItem>
          ))}
          <MenuItem onSelect={() => add(text)}>创建“{cleaned(text)}”</MenuItem>
        </div>
      )}
    </div>
  );
}
