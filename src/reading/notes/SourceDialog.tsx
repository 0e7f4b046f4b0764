/*
 * Shows one note and its source in a dialog over the page. The store's sourceItem is the whole
 * open state: a card's button sets it, and the close button sets it back to null.
 */
import { X } from "lucide-react";
import { IconButton, Modal, Notice } from "@/core/ui";
import { useReading, useReadingStore } from "../state/context";
import { ItemText, itemKindOf } from "./ReadingNoteCard";

export function SourceDialog() {
  const { setState } = useReadingStore();
  const item = useReading((state) => state.sourceItem);
  // The hooks stand above this return, since React needs the same hooks in the same order on each
  // render, with or without an item.
  if (!item) return null;
  const title = `来源 ${item.id} · 《${item.book_title}》`;

  return (
    <Modal aria-label={title} overlayClassName="mobile-sheet-overlay bg-backdrop" className="mobile-sheet">
      <div className="mobile-sheet-header">
        <h2 className="wrap-anywhere min-w-0 flex-1 font-semibold text-lg">{title}</h2>
        <IconButton label="关闭来源" onClick={() => setState({ sourceItem: null })}>
          <X size={18} />
        </IconButton>
      </div>
      <div className="mobile-sheet-content flex flex-col gap-3">
        <p className="text-faint text-xs">
          {item.chapter_title || "未归类"} · {itemKindOf(item)}
          {item.is_secret && " · 私密来源"}
        </p>
        <ItemText item={item} />
        {item.source_removed === 1 && <Notice>来源已移除，这份引用快照仍保留。</Notice>}
      </div>
    </Modal>
  );
}
