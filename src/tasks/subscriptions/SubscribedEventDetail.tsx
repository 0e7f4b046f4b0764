/*
 * Shows one subscribed event for reading: its calendar, title, time span and description. The same
 * panel is either a column beside the list or, on phones, a full-screen layer that takes the focus
 * while it is open. It has no open state of its own, so it stays until the parent stops rendering
 * it.
 */
import type { CalendarEvent } from "common/tasks";
import { CalendarDays, Clock, X } from "lucide-react";
import { useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { classes, IconButton, LAYERS, useBackDismiss, useIsMobile } from "@/core/ui";
import { eventSpan } from "./event-times";

interface SubscribedEventDetailProps {
  event: CalendarEvent;
  calendarName: string;
  /**
   * Both the close button and the back gesture end here, so the parent must clear its selection in
   * it.
   */
  onClose(): void;
}

/** Beside the list on wide windows, over everything on phones. */
export function SubscribedEventDetail({ event, calendarName, onClose }: SubscribedEventDetailProps) {
  const isMobile = useIsMobile();
  const closeButton = useRef<HTMLButtonElement>(null);
  useBackDismiss(true, onClose, LAYERS.detail.priority);

  useEffect(() => {
    if (!isMobile) return;
    // Remembered before the focus moves, or the close button itself would be recorded. The cleanup
    // hands the focus back when the panel closes or the window becomes wide.
    const opener = document.activeElement;
    // Without preventScroll the browser could scroll to bring the focused button into view.
    closeButton.current?.focus({ preventScroll: true });
    return () => {
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [isMobile]);

  const panel = (
    <aside
      aria-label="订阅日程详情"
      style={isMobile ? { zIndex: LAYERS.detail.zIndex } : undefined}
      className={classes(
        "flex flex-col bg-page",
        isMobile
          ? "fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] h-[var(--mobile-viewport-height,100dvh)] pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)]"
          : "w-80 shrink-0 border-line border-l",
      )}
    >
      <header className="flex h-12 shrink-0 items-center gap-2 border-line border-b pr-2 pl-4 text-muted text-sm max-md:h-[54px] max-md:pr-1">
        <CalendarDays size={16} className="shrink-0" />
        <span className="min-w-0 flex-1 truncate">{calendarName} · 日历订阅</span>
        <IconButton ref={closeButton} label="关闭订阅日程详情" onClick={onClose}>
          <X size={18} />
        </IconButton>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto px-4 py-4">
        <h2 className="break-words font-semibold text-ink text-xl">{event.title}</h2>
        <p className="mt-3 flex gap-2 text-muted text-base">
          <Clock size={16} className="mt-[3px] shrink-0" />
          {eventSpan(event)}
        </p>
        <p
          className={classes(
            "mt-4 whitespace-pre-wrap break-words border-line border-t pt-4 text-base",
            event.description ? "text-ink" : "text-faint",
          )}
        >
          {event.description || "暂无描述"}
        </p>
      </div>
    </aside>
  );
  // Under the body, the panel is free of the clipping and stacking of the list's ancestors.
  return isMobile ? createPortal(panel, document.body) : panel;
}
