import { GripVertical } from "lucide-react";
import type { KeyboardEvent, PointerEvent } from "react";
import { localStore } from "@/core/storage";

const STORED = "mail-reading-workspace-v3";
const DEFAULT_SHARE = 30;
const LARGEST_SHARE = 50;
const KEY_STEP = 5;

/** As the style sheet bounds it, so that a handle at its end follows the next movement at once. */
function bounded(share: number, layoutWidth: number) {
  const smallest = Math.min(45, (200 / layoutWidth) * 100);
  return Math.min(LARGEST_SHARE, Math.max(smallest, share));
}

const layoutOf = (divider: Element) => (divider.parentElement as Element).getBoundingClientRect();

/** The part of the width, in percent, that the user has given to the list. */
export const storedListShare = () => Number(localStore.read(STORED)) || DEFAULT_SHARE;

interface ListDividerProps {
  share: number;
  onChange(share: number): void;
}

export function ListDivider({ share, onChange }: ListDividerProps) {
  function resize(wanted: number, layoutWidth: number) {
    const chosen = bounded(wanted, layoutWidth);
    onChange(chosen);
    localStore.write(STORED, String(chosen));
  }

  function drag({ currentTarget, pointerId, clientX }: PointerEvent) {
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    const { left, width } = layoutOf(currentTarget);
    resize(((clientX - left) / width) * 100, width);
  }

  function onKeyDown(event: KeyboardEvent) {
    const wanted = { ArrowLeft: share - KEY_STEP, ArrowRight: share + KEY_STEP, Home: 0, End: 100 }[
      event.key
    ];
    if (wanted === undefined) return;
    event.preventDefault();
    resize(wanted, layoutOf(event.currentTarget).width);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that can be moved is no thematic break
    <div
      role="separator"
      tabIndex={0}
      aria-label="调整邮件列表与阅读区宽度"
      aria-orientation="vertical"
      aria-controls="mail-list"
      aria-valuenow={Math.round(share)}
      aria-valuemax={LARGEST_SHARE}
      onPointerDown={({ button, currentTarget, pointerId }) =>
        button === 0 && currentTarget.setPointerCapture(pointerId)
      }
      onPointerMove={drag}
      // Else the drag would mark the text that it passes.
      onMouseDown={(event) => event.preventDefault()}
      onKeyDown={onKeyDown}
      className="mail-list-divider"
    >
      <GripVertical className="h-5 w-2.5 shrink-0 rounded-sm border border-line bg-panel text-faint" />
    </div>
  );
}
