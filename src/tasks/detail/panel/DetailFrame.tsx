import { type KeyboardEvent, type ReactNode, useRef } from "react";
import { createPortal } from "react-dom";
import { useIsMobile, useModalFocus } from "@/core/ui";
import { useIsWide } from "./useIsWide";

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
      className="sticky top-0 flex h-full min-w-72 flex-col border-line border-l bg-page"
    >
      {children}
    </aside>
  );
}

function Layer({ label, onKeyDown, children }: DetailFrameProps) {
  const layer = useRef<HTMLDivElement>(null);
  useModalFocus(layer);
  return createPortal(
    <div
      ref={layer}
      data-modal
      role="dialog"
      aria-modal={useIsMobile() || undefined}
      aria-label={label}
      tabIndex={-1}
      onKeyDown={onKeyDown}
      className="fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] z-50 flex h-[var(--mobile-viewport-height,100dvh)] flex-col bg-page pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)] outline-none"
    >
      {children}
    </div>,
    document.body,
  );
}
