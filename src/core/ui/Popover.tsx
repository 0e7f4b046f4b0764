import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { classes } from "./classes";
import { useBackDismiss } from "./dismissal";

/** What a popover hangs on: an element, or a point of the window (a right click). */
export type Anchor = RefObject<Element | null> | { x: number; y: number };

interface PopoverProps {
  anchor: Anchor;
  onClose(): void;
  children: ReactNode;
  /** The edge of the anchor with which the popover lines up. */
  align?: "start" | "end";
  /** Stands above the anchor where it fits, not below. */
  above?: boolean;
  /** Its rank among the layers that Escape closes. */
  priority?: number;
  label?: string;
  role?: "dialog" | "menu" | "listbox";
  className?: string;
}

const MARGIN = 8;
const GAP = 4;

function place(anchor: Anchor, box: DOMRect, align: "start" | "end", prefersAbove: boolean): CSSProperties {
  const target =
    "current" in anchor
      ? (anchor.current?.getBoundingClientRect() ?? new DOMRect())
      : new DOMRect(anchor.x, anchor.y - GAP, 0, GAP);
  const left = align === "start" ? target.left : target.right - box.width;
  const below = target.bottom + GAP;
  const above = target.top - GAP - box.height;
  const goesAbove = prefersAbove || below + box.height > window.innerHeight - MARGIN;
  const top = goesAbove && above >= MARGIN ? above : below;
  return {
    left: Math.max(MARGIN, Math.min(left, window.innerWidth - MARGIN - box.width)),
    top: Math.max(MARGIN, Math.min(top, window.innerHeight - MARGIN - box.height)),
  };
}

/** A small floating surface beside what opened it. A press outside, Escape or the back action closes it. */
export function Popover(props: PopoverProps) {
  const {
    anchor,
    onClose,
    children,
    align = "start",
    above = false,
    priority = 60,
    label,
    role = "dialog",
    className,
  } = props;
  const box = useRef<HTMLDivElement>(null);
  const [position, setPosition] = useState<CSSProperties>({ visibility: "hidden" });
  const latest = useRef({ anchor, onClose });
  latest.current = { anchor, onClose };
  useBackDismiss(true, onClose, priority);

  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const update = () =>
      setPosition(place(latest.current.anchor, element.getBoundingClientRect(), align, above));
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element);
    window.addEventListener("resize", update);
    return () => {
      observer.disconnect();
      window.removeEventListener("resize", update);
    };
  }, [align, above]);

  useEffect(() => {
    const before = document.activeElement;
    const onPress = (event: PointerEvent) => {
      const target = event.target as Node;
      const { anchor: current, onClose: close } = latest.current;
      if (box.current?.contains(target)) return;
      if ("current" in current && current.current?.contains(target)) return;
      // A popover opened from this one stands after it in the document and belongs to it.
      const other = target instanceof Element && target.closest("[data-popover]");
      if (
        other &&
        box.current &&
        box.current.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING
      )
        return;
      close();
    };
    document.addEventListener("pointerdown", onPress, true);
    return () => {
      document.removeEventListener("pointerdown", onPress, true);
      const active = document.activeElement;
      const focusIsLost = !active || active === document.body || box.current?.contains(active);
      if (focusIsLost && before instanceof HTMLElement && before.isConnected)
        before.focus({ preventScroll: true });
    };
  }, []);

  return createPortal(
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: every role that can be given takes a name
    <div
      ref={box}
      data-popover
      role={role}
      aria-label={label}
      style={position}
      className={classes(
        "fixed z-[110] max-h-[min(480px,calc(100dvh-16px))] overflow-y-auto rounded-lg border border-line bg-raised text-ink shadow-floating",
        className,
      )}
    >
      {children}
    </div>,
    document.body,
  );
}
