import { X } from "lucide-react";
import { type ReactNode, useEffect, useId, useRef } from "react";
import { createPortal } from "react-dom";
import { IconButton, PaneResizer, useBackDismiss, useIsMobile, useModalFocus, usePaneWidth } from "@/core/ui";

interface NotePanelProps {
  title: string;
  closeLabel: string;
  /** Beside the title. */
  status?: ReactNode;
  /** Before the close button. */
  actions?: ReactNode;
  /** Disables the close button. */
  busy?: boolean;
  onClose(): void;
  children: ReactNode;
}

/** Where an open note shows: over the right side of the page, on phones over all of it. */
export function NotePanel({ title, closeLabel, status, actions, busy, onClose, children }: NotePanelProps) {
  const isPhone = useIsMobile();
  const panel = useRef<HTMLElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const heading = useId();
  const pane = usePaneWidth({
    prefKey: "quickNotesDetailPaneWidth",
    defaultWidth: 480,
    minWidth: 360,
    maxWidth: 760,
    direction: -1,
  });
  useBackDismiss(true, onClose, 90);
  // The arrow keys then scroll what there is to read.
  useEffect(() => {
    if (!panel.current?.contains(document.activeElement)) content.current?.focus({ preventScroll: true });
  }, []);
  useModalFocus(panel);

  return createPortal(
    <div className="fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] z-[90] flex h-[var(--mobile-viewport-height,100dvh)] justify-end">
      <button
        type="button"
        tabIndex={-1}
        aria-hidden
        onClick={onClose}
        className="absolute inset-0 cursor-default bg-backdrop/40 transition-opacity starting:opacity-0"
      />
      <PaneResizer label="调整随手记延伸记录栏宽度" pane={pane} breakpoint="lg" />
      <section
        ref={panel}
        data-modal
        role="dialog"
        aria-modal
        aria-labelledby={heading}
        style={isPhone ? undefined : { width: pane.width }}
        className="relative flex max-w-full flex-col bg-page pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)] shadow-floating transition duration-160 ease-out starting:translate-x-4 starting:opacity-0 max-md:w-full"
      >
        <header className="flex h-13 shrink-0 items-center gap-2 border-line border-b pr-2.5 pl-5 max-md:pl-4">
          <h2 id={heading} className="shrink-0 font-semibold text-lg">
            {title}
          </h2>
          <div className="min-w-0 flex-1 truncate">{status}</div>
          {actions}
          <IconButton label={closeLabel} title="关闭 · Esc" disabled={busy} onClick={onClose}>
            <X size={18} />
          </IconButton>
        </header>
        <div
          ref={content}
          tabIndex={-1}
          className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-5 pb-8 outline-none max-md:px-4"
        >
          {children}
        </div>
      </section>
    </div>,
    document.body,
  );
}
