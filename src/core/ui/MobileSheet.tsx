import { X } from "lucide-react";
import { type PointerEvent, type ReactNode, useEffect, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { IconButton } from "./Button";
import { classes } from "./classes";
import { useBackDismiss } from "./dismissal";
import { useIsMobile } from "./viewport";
import "./MobileSheet.css";

interface MobileSheetProps {
  title: string;
  children: ReactNode;
  onClose(): void;
  fullHeight?: boolean;
  /** Starts in the first text field instead of on the close button. */
  focusInput?: boolean;
  /** Sits at the bottom edge on phones. */
  bottomSheet?: boolean;
  /** Is a centred card on wider windows. */
  desktopDialog?: boolean;
  /** Its rank among the layers that Escape closes. */
  priority?: number;
  /** Disables the close button. */
  busy?: boolean;
  className?: string;
}

const TEXT_FIELD = '[contenteditable="true"], textarea, input:not([type="hidden"])';
const FOCUSABLE =
  'button:enabled, a[href], input:enabled, textarea:enabled, select:enabled, [tabindex="0"], [contenteditable="true"]';
/** Pulled down further than this, the sheet closes. */
const PULL_TO_CLOSE = 65;

const focus = (element: Element | null | undefined) => {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true });
};

const isShown = (element: Element) => element.getClientRects().length > 0;

/** Keeps the Tab key inside the topmost sheet and the popovers that it opened. */
function keepTabInside(event: KeyboardEvent, sheet: HTMLElement) {
  if (event.key !== "Tab" || event.defaultPrevented) return;
  if ([...document.querySelectorAll(".mobile-sheet")].at(-1) !== sheet) return;
  const active = document.activeElement;
  if (active?.closest("[data-popover]")) return;
  const stops = [...sheet.querySelectorAll(FOCUSABLE)].filter(isShown);
  const end = event.shiftKey ? stops[0] : stops.at(-1);
  const inside = sheet.contains(active) && active !== sheet;
  if (stops.length > 0 && inside && active !== end) return;
  event.preventDefault();
  focus(event.shiftKey ? stops.at(-1) : stops[0]);
}

/** The one dialog surface: a card, or a sheet at the bottom edge. */
export function MobileSheet(props: MobileSheetProps) {
  const { title, children, onClose, fullHeight, focusInput, bottomSheet, desktopDialog, className } = props;
  const { priority = 100, busy } = props;
  const atBottom = useIsMobile() ? bottomSheet : !desktopDialog;
  const sheet = useRef<HTMLDivElement>(null);
  const heading = useId();
  const [focusedBefore] = useState(() => document.activeElement);
  const pullStart = useRef<number>(undefined);
  const startInField = useRef(fullHeight || focusInput);
  useBackDismiss(true, onClose, priority);

  useEffect(() => {
    const element = sheet.current;
    if (!element) return;
    const contentTookFocus = element.contains(document.activeElement);
    const opener = contentTookFocus ? focusedBefore : document.activeElement;
    if (!contentTookFocus) {
      const field = startInField.current ? element.querySelector(TEXT_FIELD) : null;
      focus(field ?? element.querySelector("button"));
    }
    const onKeyDown = (event: KeyboardEvent) => keepTabInside(event, element);
    document.addEventListener("keydown", onKeyDown);
    return () => {
      document.removeEventListener("keydown", onKeyDown);
      if (opener?.isConnected) focus(opener);
    };
  }, [focusedBefore]);

  function pull(event: PointerEvent) {
    const distance = event.clientY - (pullStart.current ?? event.clientY);
    if (sheet.current) sheet.current.style.translate = distance > 0 ? `0 ${distance}px` : "";
    return distance;
  }

  function release() {
    pullStart.current = undefined;
    if (sheet.current) sheet.current.style.translate = "";
  }

  return createPortal(
    <div
      className={classes(
        "mobile-sheet-overlay",
        atBottom && "mobile-sheet-overlay--bottom",
        fullHeight && "mobile-sheet-overlay--full",
      )}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-hidden
        aria-label={`关闭${title}`}
        className="mobile-sheet-backdrop"
        onClick={onClose}
      />
      <div
        ref={sheet}
        role="dialog"
        aria-modal
        aria-labelledby={heading}
        tabIndex={-1}
        className={classes(
          "mobile-sheet",
          atBottom && "mobile-sheet--bottom",
          fullHeight && "mobile-sheet--full",
          className,
        )}
      >
        {atBottom && !fullHeight && (
          <div
            className="mobile-sheet-handle"
            onPointerDown={(event) => {
              pullStart.current = event.clientY;
              event.currentTarget.setPointerCapture(event.pointerId);
            }}
            onPointerMove={pull}
            onPointerUp={(event) => {
              const distance = pull(event);
              release();
              if (distance > PULL_TO_CLOSE) onClose();
            }}
            onPointerCancel={release}
          />
        )}
        <header className="mobile-sheet-header">
          <h2 id={heading} className="min-w-0 flex-1 truncate font-semibold text-lg">
            {title}
          </h2>
          <IconButton label={`关闭${title}`} disabled={busy} onClick={onClose}>
            <X size={18} />
          </IconButton>
        </header>
        <div className="mobile-sheet-content">{children}</div>
      </div>
    </div>,
    document.body,
  );
}
