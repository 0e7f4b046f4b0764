import { MobileSheet } from "@/core/ui";
import { useTasksStore } from "../state/TasksProvider";
import { QuickAddForm } from "./QuickAddForm";
import { useQuickAdd } from "./useQuickAdd";

/** Quick add on phones. Closing it keeps the text. */
export default function QuickAddSheet() {
  const store = useTasksStore();
  const quickAdd = useQuickAdd();
  return (
    <MobileSheet
      title="新建任务"
      bottomSheet
      focusInput
      busy={quickAdd.isAdding}
      onClose={() => {
        if (!quickAdd.isAdding) store.setState({ quickAddSheetOpen: false, quickAddExpanded: false });
      }}
    >
      <QuickAddForm {...quickAdd} />
    </MobileSheet>
  );
}
