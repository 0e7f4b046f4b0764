import { caretToEnd, GrowingTextArea, isComposing, useIsMobile } from "@/core/ui";
import { pageTitle } from "../list/header/page-title";
import { formatKeyCombo } from "../palette/shortcuts";
import { isInboxList } from "../rules/lists";
import type { TasksState } from "../state/state";
import { useTasks, useTasksStore } from "../state/TasksProvider";

/** Where the placeholder says that the task goes. */
function placeOf(state: TasksState) {
  const id = state.selectedListId ?? state.quickAddListId;
  const list = state.lists.find((each) => each.id === id);
  return list && !isInboxList(list) ? list.name : pageTitle(state);
}

/** Enter adds the task. A text of several lines, as pasted lists are, becomes one task a line. */
export function QuickAddField({ onEnter }: { onEnter(): void }) {
  const store = useTasksStore();
  const isPhone = useIsMobile();
  const text = useTasks((state) => state.quickAddText);
  const place = useTasks(placeOf);
  const shortcut = useTasks((state) => state.shortcuts.newTask);
  return (
    <GrowingTextArea
      ref={caretToEnd}
      data-quick-add
      title={`快捷键 ${formatKeyCombo(shortcut)}`}
      aria-label="任务名称"
      placeholder={isPhone ? "任务名称" : `添加任务至「${place}」`}
      enterKeyHint="send"
      autoComplete="off"
      wrap={isPhone ? "soft" : "off"}
      boxClassName="min-w-0 flex-1 max-md:order-first max-md:basis-full"
      className="[scrollbar-width:none] max-h-48 bg-transparent py-[5px] pl-1 outline-none max-md:px-2.5 max-md:pt-2 max-md:pb-1 max-md:leading-6"
      value={text}
      onChange={({ target }) => store.setState({ quickAddText: target.value })}
      onKeyDown={(event) => {
        if (event.key === "Enter" && !event.shiftKey) {
          event.preventDefault();
          if (!isComposing(event)) onEnter();
        }
        if (event.key !== "Escape" || isComposing(event)) return;
        event.preventDefault();
        store.setState({ quickAddExpanded: false });
        event.currentTarget.blur();
      }}
    />
  );
}
