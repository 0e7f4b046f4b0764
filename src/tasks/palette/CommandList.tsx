import { Search } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { classes, isComposing } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { type PaletteCommand, paletteCommands } from "./commands";

interface CommandListProps {
  query: string;
  onQuery(query: string): void;
  onRun(command: PaletteCommand): void;
}

export function CommandList({ query, onQuery, onRun }: CommandListProps) {
  const store = useTasksStore();
  // The name of one command follows this.
  useTasks((state) => state.completedExpanded);
  const commands = paletteCommands(store, query);
  const [moved, setHighlighted] = useState(0);
  const highlighted = Math.min(moved, commands.length - 1);
  const list = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const listId = useId();
  useEffect(() => field.current?.focus(), []);

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event)) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step && commands.length > 0) {
      event.preventDefault();
      const next = (highlighted + step + commands.length) % commands.length;
      setHighlighted(next);
      list.current?.children[next]?.scrollIntoView({ block: "nearest" });
    }
    if (event.key !== "Enter") return;
    event.preventDefault();
    const command = commands[highlighted];
    if (command) onRun(command);
  }

  return (
    <>
      <div className="flex h-12 shrink-0 items-center gap-2.5 border-line border-b px-4">
        <Search size={16} aria-hidden="true" className="shrink-0 text-faint" />
        <input
          ref={field}
          role="combobox"
          aria-label="命令"
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={commands.length > 0 ? `${listId}-${highlighted}` : undefined}
          placeholder="输入命令，如“今天”“分组”“排序”"
          className="min-w-0 flex-1 bg-transparent text-lg outline-none"
          value={query}
          onChange={({ target }) => {
            onQuery(target.value);
            setHighlighted(0);
          }}
          onKeyDown={onKeyDown}
        />
        <kbd className="rounded-sm border border-line px-1.5 font-sans text-faint text-xs">Esc</kbd>
      </div>
      <div
        ref={list}
        id={listId}
        role="listbox"
        aria-label="命令"
        className="min-h-0 flex-1 overflow-y-auto p-1.5"
      >
        {commands.map((command, index) => (
          <button
            key={command.label}
            id={`${listId}-${index}`}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={index === highlighted}
            className={classes(
              "flex h-9 w-full items-center justify-between rounded-md px-2.5 text-left max-md:h-11",
              index === highlighted && "bg-accent-soft",
            )}
            onMouseMove={() => setHighlighted(index)}
            onClick={() => onRun(command)}
          >
            {command.label}
            <span className="text-faint text-xs">{command.hint}</span>
          </button>
        ))}
      </div>
      {commands.length === 0 && <p className="px-4 pt-7 pb-10 text-center text-muted">没有匹配的命令</p>}
    </>
  );
}
