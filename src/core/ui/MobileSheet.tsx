import { X } from "lucide-react";
import { type PointerEvent, type ReactNode, type RefObject, useId, useRef } from "react";
import { IconButton } from "./Button";
import { classes } from "./classes";
import { Modal } from "./Modal";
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
  /** The name of the close button. */
  closeLabel?: string;
  /** Disables the close button. */
  busy?: boolean;
  /** For a question that must be answered before something is lost. */
  role?: "alertdialog";
  className?: string;
}

/** Pulled down further than this, the sheet closes. */
const PULL_TO_CLOSE = 65;

function Handle({ sheet, onClose }: { sheet: RefObject<HTMLElement | null>; onClose(): void }) {
  const start = useRef<number>(undefined);
  const distanceOf = ({ clientY }: PointerEvent) => clientY - (start.current ?? clientY);

  function pullTo(distance: number) {
    if (!sheet.current) return;
    sheet.current.toggleAttribute("data-pulled", distance > 0);
    sheet.current.style.translate = distance > 0 ? `0 ${distance}px` : "";
  }

  function release() {
    start.current = undefined;
    pullTo(0);
  }

  return (
    <div
      className="mobile-sheet-handle"
      onPointerDown={(event) => {
        start.current = event.clientY;
        event.currentTarget.setPointerCapture(event.pointerId);
      }}
      onPointerMove={(event) => pullTo(distanceOf(event))}
      onPointerUp={(event) => {
        if (distanceOf(event) > PULL_TO_CLOSE) onClose();
        release();
      }}
      onPointerCancel={release}
    />
  );
}

/** The buttons that end a sheet's form. They stay in sight while it scrolls. */
export const SheetActions = ({ children }: { children: ReactNode }) => (
  <div className="mobile-sheet-actions sticky -bottom-5 -mb-5 flex justify-end gap-2 bg-raised pt-2 pb-5">
    {children}
  </div>
);

/** The one dialog surface: a card, or a sheet at the bottom edge. */
export function MobileSheet(props: MobileSheetProps) {
  const { title, children, onClose, fullHeight, focusInput, bottomSheet, desktopDialog, className } = props;
  const { priority, busy, role = "dialog", closeLabel = `关闭${title}` } = props;
  const atBottom = useIsMobile() ? bottomSheet : !desktopDialog;
  const sheet = useRef<HTMLDivElement>(null);
  const heading = useId();

  return (
    <Modal
      ref={sheet}
      role={role}
      aria-labelledby={heading}
      onClose={onClose}
      priority={priority}
      startAt={fullHeight || focusInput ? "field" : undefined}
      backdrop={{ "aria-label": `关闭${title}` }}
      overlayClassName={classes(
        "mobile-sheet-overlay",
        atBottom && "mobile-sheet-overlay--bottom",
        fullHeight && "mobile-sheet-overlay--full",
      )}
      className={classes(
        "mobile-sheet",
        atBottom && "mobile-sheet--bottom",
        fullHeight && "mobile-sheet--full",
        className,
      )}
    >
      {atBottom && !fullHeight && <Handle sheet={sheet} onClose={onClose} />}
      <div className="mobile-sheet-header">
        <h2 id={heading} className="min-w-0 flex-1 truncate font-semibold text-lg">
          {title}
        </h2>
        <IconButton label={closeLabel} disabled={busy} onClick={onClose}>
          <X size={18} />
        </IconButton>
      </div>
      <div className="mobile-sheet-content">{children}</div>
    </Modal>
  );
}
