import { Button } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/** Shown while another device or window has stored a newer text than the one being edited. */
export function ConflictBanner() {
  const store = useNotesStore();
  const hasConflict = useNotes((state) => state.conflict !== null);
  if (!hasConflict) return null;
  return (
    <div role="alert" className="mb-2 rounded-lg bg-warning-soft px-4 py-3 text-sm">
      <p className="font-medium text-warning">另一设备或窗口刚刚修改了这篇笔记</p>
      <p className="mt-1 text-ink">
        你的文字仍保留在编辑框中。请选择加载服务器版本，或明确用当前编辑框内容覆盖。
      </p>
      <div className="mt-2.5 flex flex-wrap gap-2">
        <Button onClick={store.useServerVersion}>加载服务器版本</Button>
        <Button onClick={store.keepLocalVersion}>保留我的版本</Button>
      </div>
    </div>
  );
}
