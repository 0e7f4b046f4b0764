/*
 * Shows the list's view options in a bottom sheet on phones and in a popover elsewhere, with the
 * same content in both. The controls keep no copies of the settings: they read them from the tasks
 * store and write each choice straight back, so nothing waits for a confirming step. Whether the
 * panel and the form for a new section are open is in that store too. Only the name being typed
 * for a section lives in its form until it is sent.
 */
import { type RefObject, useEffect, useRef } from "react";
import { useAction } from "@/core/async";
import { useFormGuard } from "@/core/saving";
import {
  Button,
  Checkbox,
  isComposing,
  MobileSheet,
  Popover,
  TextInput,
  useBackDismiss,
  useIsMobile,
} from "@/core/ui";
import type { TodoRowDetails } from "../../rules/options";
import { useTasks, useTasksStore } from "../../state/TasksProvider";
import { useNewName } from "../../state/useNewName";
import { TodoGroupSortControls } from "../TodoGroupSortControls";
import { SecondarySort } from "./SecondarySort";

const TITLE = "分组与排序";
/**
 * The form for a section handles going back at LAYER + 1, so 31 against the panel's 30.
 */
const LAYER = 30;

/** How the list is grouped and sorted, and what its rows show. */
export default function ViewOptions({ anchor }: { anchor: RefObject<Element | null> }) {
  const store = useTasksStore();
  const isPhone = useIsMobile();
  // The form's flag goes down with the panel's. It lives in the store and would outlast the panel,
  // which would then open again with the form already unfolded.
  const close = () => store.setState({ viewOptionsOpen: false, sectionFormOpen: false });
  if (isPhone)
    return (
      <MobileSheet title={TITLE} bottomSheet priority={LAYER} onClose={close}>
        <Options />
      </MobileSheet>
    );
  return (
    <Popover anchor={anchor} label={TITLE} priority={LAYER} className="w-80 p-3" onClose={close}>
      <h2 className="mb-3 font-semibold">{TITLE}</h2>
      <Options />
    </Popover>
  );
}

function Options() {
  const store = useTasksStore();
  const groupBy = useTasks((state) => state.groupBy);
  const sortBy = useTasks((state) => state.sortBy);
  const direction = useTasks((state) => state.sortDirection);
  // True only for a selected list shown in another mode than "list". Without a selected list the
  // mode does not matter and the controls stay usable.
  const hasOwnGroups = useTasks((state) => state.selectedListId !== null && state.listViewMode !== "list");
  return (
    <div className="flex flex-col gap-3">
      <TodoGroupSortControls
        groupBy={groupBy}
        onGroupChange={(value) => store.setState({ groupBy: value })}
        sortBy={sortBy}
        onSortChange={(value) => store.setState({ sortBy: value })}
        direction={direction}
        onDirectionChange={(value) => store.setState({ sortDirection: value })}
        disabled={hasOwnGroups}
      />
      {sortBy !== "order" && <SecondarySort />}
      <RowDetails />
      <NewSection />
    </div>
  );
}

/**
 * The order here is the order on the page, three to a row: the first three fill one row, the last
 * two begin the next.
 */
const DETAILS: { key: keyof TodoRowDetails; label: string }[] = [
  { key: "date", label: "日期" },
  { key: "list", label: "清单" },
  { key: "assignee", label: "负责人" },
  { key: "tags", label: "标签" },
  { key: "subtasks", label: "子任务" },
];

function RowDetails() {
  const store = useTasksStore();
  // Each tick stores a new object with the other keys copied from this one. Writing the changed
  // key alone would drop the rest.
  const shown = useTasks((state) => state.rowDetails);
  return (
    <fieldset>
      <legend className="mb-1.5 font-medium text-muted text-sm">行尾详细信息</legend>
      <div className="grid grid-cols-3 gap-x-2">
        {DETAILS.map(({ key, label }) => (
          <Checkbox
            key={key}
            className="h-7"
            checked={shown[key]}
            onChange={(checked) => store.setState({ rowDetails: { ...shown, [key]: checked } })}
          >
            {label}
          </Checkbox>
        ))}
      </div>
    </fieldset>
  );
}

/** Adds a section to the open list. */
function NewSection() {
  const store = useTasksStore();
  const isOpen = useTasks((state) => state.sectionFormOpen);
  // With no list selected no id matches, so nothing can be added there, nor by a viewer of a
  // shared list.
  const mayAdd = useTasks(({ lists, selectedListId }) =>
    lists.some(({ id, access_role }) => id === selectedListId && access_role !== "viewer"),
  );
  // Comes before the look at the flag: a form left open does not appear in a list that the user
  // may not add to.
  if (!mayAdd) return null;
  if (isOpen) return <NewSectionForm />;
  return (
    <Button className="self-start" onClick={() => store.setState({ sectionFormOpen: true })}>
      + 分区
    </Button>
  );
}

function NewSectionForm() {
  const store = useTasksStore();
  const [name, setName] = useNewName("section");
  const { run, isBusy } = useAction();
  // Asks only while there is something to lose. Spaces alone do not count, and a name that is
  // being sent is no longer guarded.
  useFormGuard(!isBusy && name.trim() !== "", `「${name}」尚未添加，确定放弃吗？`);
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => field.current?.focus(), []);
  useBackDismiss(true, () => store.setState({ sectionFormOpen: false }), LAYER + 1);
  return (
    <form
      className="flex gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        // The name goes as it was typed, with its outer spaces; here it is trimmed only for
        // checking. Enter on a blank name gets no further than the disabled button, which keeps
        // the browser from submitting.
        run(() => store.createSection(name));
      }}
    >
      <TextInput
        ref={field}
        aria-label="分区名称"
        placeholder="分区名称"
        value={name}
        readOnly={isBusy}
        onChange={({ target }) => setName(target.value)}
        onKeyDown={(event) => {
          // An Enter that accepts a word from an input method must not send the half-written name.
          if (event.key === "Enter" && isComposing(event)) event.preventDefault();
        }}
      />
      <Button type="submit" busy={isBusy} disabled={!name.trim()}>
        添加
      </Button>
    </form>
  );
}
