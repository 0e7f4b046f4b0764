import type { KeyboardEvent, ReactNode } from "react";
import { LAYERS, Modal, useIsMobile, useIsWide } from "@/core/ui";

interface DetailFrameProps {
  label: string;
  width: number;
  onKeyDown?(event: KeyboardEvent): void;
  children: ReactNode;
}

/** Beside the list on wide windows, over everything else on the others. */
export function DetailFrame(props: DetailFrameProps) {
  const { label, width, onKeyDown, children } = props;
  if (!useIsWide()) return <Layer {...props} />;
  return (
    <aside
      aria-label={label}
      style={{ width }}
      onKeyDown={onKeyDown}
      // Where there is too little room it gives way before the list beside it.
      className="sticky top-0 flex h-full min-w-72 shrink-99999 flex-col border-line border-l bg-page"
    >
      {children}
    </aside>
  );
}

function Layer({ label, onKeyDown, children }: DetailFrameProps) {
  return (
    <Modal
      layer={LAYERS.detail}
      aria-modal={useIsMobile() || undefined}
      aria-label={label}
      onKeyDown={onKeyDown}
      className="w-full bg-page pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)]"
    >
      {children}
    </Modal>
  );
}
