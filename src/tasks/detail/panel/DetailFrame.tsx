import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { useIsMobile } from "@/core/ui";
import { useIsWide } from "./useIsWide";

interface DetailFrameProps {
  label: string;
  width: number;
  onKeyDown?(event: KeyboardEvent): void;
  children: ReactNode;
}

/** Beside the list on wide windows, over everything else on the others. */
export function DetailFrame({ label, width, onKeyDown, children }: DetailFrameProps) {
  const isWide = useIsWide();
  const isMobile = useIsMobile();
  const layer = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (isWide) return;
    const opener = document.activeElement;
    layer.current?.focus({ preventScroll: true });
    return () => {
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [isWide]);

  if (isWide)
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

  return createPortal(
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: named only together with its role
    // biome-ignore lint/a11y/noStaticElementInteractions: takes the keys of the fields inside
    <div
      ref={layer}
      tabIndex={-1}
      role={isMobile ? "dialog" : undefined}
      aria-modal={isMobile || undefined}
      aria-label={isMobile ? label : undefined}
      onKeyDown={onKeyDown}
      className="fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] z-50 flex h-[var(--mobile-viewport-height,100dvh)] flex-col bg-page pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)] outline-none"
    >
      {children}
    </div>,
    document.body,
  );
}
