/*
 * Shows the palette's dialog with either the command list or the shortcut settings, and a footer
 * that switches between them. Whether it is open and which key is being recorded stand in the
 * store, because the page's key handlers use them too. The query and the page shown are local and
 * start afresh with each mount.
 */
import { useEffect, useState } from "react";
import { Button, LAYERS, Modal } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { CommandList } from "./CommandList";
import { deselect } from "./page-keys";
import { ShortcutSettings } from "./ShortcutSettings";
import { formatKeyCombo } from "./shortcuts";

/** The commands of the task page by name, and the place where its keys are chosen. */
export default function CommandPalette() {
  const store = useTasksStore();
  const shortcuts = useTasks((state) => state.shortcuts);
  // Held here because CommandList is unmounted while keys are chosen; the typed text is still
  // there on return.
  const [query, setQuery] = useState("");
  const [isChoosingKeys, setChoosingKeys] = useState(false);
  const close = () => store.setState({ paletteOpen: false });
  // Ends a recording when the palette goes away by whatever route. Otherwise the next key pressed
  // on the page would be stored as a shortcut.
  useEffect(() => () => store.setState({ recordingShortcut: null }), [store]);

  return (
    <Modal
      aria-label="命令面板"
      layer={LAYERS.palette}
      startAt="field"
      onClose={close}
      onEscape={() => deselect(store)}
      backdrop={{ "aria-label": "关闭命令面板" }}
      overlayClassName="items-start justify-center px-4 pt-[12vh]"
      className="max-h-[min(612px,76vh,100%)] w-full max-w-lg overflow-hidden rounded-xl border border-line bg-raised shadow-floating"
    >
      {isChoosingKeys ? (
        <ShortcutSettings />
      ) : (
        <CommandList
          query={query}
          onQuery={setQuery}
          onRun={(command) => {
            // Closing first leaves the command the last word on the store's state.
            close();
            command.run();
          }}
        />
      )}
      <footer className="flex h-11 shrink-0 items-center justify-between border-line border-t pr-2 pl-4 text-faint text-xs">
        {formatKeyCombo(shortcuts.commandPalette)} 打开 · {formatKeyCombo(shortcuts.newTask)} 快速添加
        <Button
          kind="quiet"
          size="sm"
          onClick={() => {
            // A recording left on would swallow the first key typed into the command field.
            store.setState({ recordingShortcut: null });
            setChoosingKeys(!isChoosingKeys);
          }}
        >
          {isChoosingKeys ? "返回命令" : "设置快捷键"}
        </Button>
      </footer>
    </Modal>
  );
}
