import { Button, keepFocus, Notice } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/** Shown while another device or window has stored a newer text than the one being edited. */
export function ConflictBanner() {
  const store = useNotesStore();
  const hasConflict = useNotes((state) => state.conflict !== null);
  if (!hasConflict) return null;
  return (
    <Notice tone="warning" title="另一设备或窗口刚刚修改了这篇笔记" className="mb-2 px-4 py-3">
      <p>你的文字仍保留在编辑框中。请选择加载服务器版本，或明确用当前编辑框内容覆盖。</p>
      <div className="mt-2.5 flex flex-wrap gap-2">
        <Button onMouseDown={keepFocus} onClick={store.useServerVersion}>
          加载服务器版本
        </Button>
        <Button onMouseDown={keepFocus} onClick={store.keepLocalVersion}>
          保留我的版本
        </Button>
      </div>
    </Notice>
  );
}
