/*
 * Draws the round button that floats above the bottom bar and opens quick creation. Its bottom
 * offset repeats the bar's height of 4.25rem plus a 16px gap, so the two have to be changed
 * together.
 */
import { Plus } from "lucide-react";
import { LAYERS } from "@/core/ui";

export function QuickCreateButton({ open, onOpen }: { open: boolean; onOpen(): void }) {
  return (
    <button
      type="button"
      aria-label="快速新建"
      aria-haspopup="dialog"
      aria-expanded={open}
      onClick={onOpen}
      style={{ zIndex: LAYERS.phoneBar.zIndex }}
      className="quick-create-button fixed right-[calc(16px+env(safe-area-inset-right))] bottom-[calc(4.25rem+16px+env(safe-area-inset-bottom))] flex size-14 items-center justify-center rounded-full bg-accent text-on-accent shadow-floating transition-transform active:scale-95 md:hidden"
    >
      <Plus size={26} />
    </button>
  );
}
