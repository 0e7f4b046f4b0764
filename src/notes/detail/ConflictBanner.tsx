import { Button, keepFocus, Notice } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/** Coming and going above a scrolled text, it would move the line being written. Safari does not see to that by itself. */
function holdText(notice: HTMLDivElement) {
  const scroller = notice.closest("[data-printed]");
  const scroll = (by: number) => {
    if (scroller?.scrollTop && !CSS.supports("overflow-anchor: auto")) scroller.scrollTop += by;
  };
  scroll(notice.offsetHeight);
  return () => scroll(-notice.offsetHeight);
}

/** Shown while another device or window has stored a newer text than the one being edited. */
export function ConflictBanner() {
  const store = useNotesStore();
  const hasConflict = useNotes((state) => state.conflict !== null);
  if (!hasConflict) return null;
  return (
    <div ref={holdText} className="pb-2">
      <Notice tone="warning" title="另一设备或窗口刚刚修改了这篇笔记" className="px-4 py-3">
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
    </div>
  );
}
