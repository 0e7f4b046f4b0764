/*
 * Draws the palette's input field and the commands that match it. The query belongs to the caller:
 * typing goes out through onQuery, comes back as a prop and is given to paletteCommands on the
 * next render. useListBox ties the field to the options by their index, and a chosen command is
 * handed to onRun, not run here.
 */
import { Search } from "lucide-react";
import { useEffect, useRef } from "react";
import { ListBox, ListOption, useListBox } from "@/core/ui";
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
  // paletteCommands reads the store by getState, which causes no render by itself; the
  // subscription above does that, though its result is not used.
  const commands = paletteCommands(store, query);
  const list = useListBox({
    count: commands.length,
    query,
    onChoose(index) {
      // With no match there is no command at the index, and the choice does nothing.
      const command = commands[index];
      if (command) onRun(command);
    },
  });
  const field = useRef<HTMLInputElement>(null);
  // Runs once for each mount, so the field also gets the focus on coming back from the shortcut
  // settings.
  useEffect(() => field.current?.focus(), []);

  return (
    <>
      <div className="flex h-12 shrink-0 items-center gap-2.5 border-line border-b px-4">
        <Search size={16} aria-hidden="true" className="shrink-0 text-faint" />
        <input
          ref={field}
          {...list.field}
          aria-label="命令"
          placeholder="输入命令，如“今天”“分组”“排序”"
          className="min-w-0 flex-1 bg-transparent text-lg outline-none"
          value={query}
          onChange={({ target }) => {
            onQuery(target.value);
            // The same index would point to another command in the newly filtered list, so the
            // first one becomes active again.
            list.activate(0);
          }}
        />
        <kbd className="rounded-sm border border-line px-1.5 font-sans text-faint text-xs">Esc</kbd>
      </div>
      <ListBox list={list} label="命令" className="min-h-0 flex-1 overflow-y-auto p-1.5">
        {commands.map((command, index) => (
          <ListOption key={command.label} index={index} className="h-9 justify-between px-2.5">
            {command.label}
            <span className="text-faint text-xs">{command.hint}</span>
          </ListOption>
        ))}
      </ListBox>
      {commands.length === 0 && <p className="px-4 pt-7 pb-10 text-center text-muted">没有匹配的命令</p>}
    </>
  );
}
