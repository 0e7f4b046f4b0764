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
import { LAYERS, priorityOnTop } from "./layers";
import { keepTabInside, useFocusBack } from "./modal-focus";
import { documentIn } from "./viewport";

/** What a popover hangs on: an element, or a point of the window (a right click). Above the point may be a line. */
export type Anchor = RefObject<Element | null> | { x: number; y: number; height?: number };

interface PopoverProps {
  anchor: Anchor;
  onClose(): void;
  children: ReactNode;
  /** The edge of the anchor with which the popover lines up. */
  align?: "start" | "end";
  /** Stands above the anchor where it fits, not below. */
  above?: boolean;
  /** Its rank among the layers that Escape closes; without one, it ranks above the dialog that it opens in. */
  priority?: number;
  label?: string;
  role?: "dialog" | "menu" | "group";
  className?: string;
}

const MARGIN = 8;
const GAP = 4;

function place(anchor: Anchor, box: DOMRect, align: "start" | "end", prefersAbove: boolean): CSSProperties {
  const target =
    "current" in anchor
      ? (anchor.current?.getBoundingClientRect() ?? new DOMRect())
      : new DOMRect(anchor.x, anchor.y - (anchor.height ?? GAP), 0, anchor.height ?? GAP);
  const left = align === "start" ? target.left : target.right - box.width;
  const below = target.bottom + GAP;
  const above = target.top - GAP - box.height;
  // A phone's keyboard covers the window without making it smaller.
  const { offsetTop = 0, height = window.innerHeight } = window.visualViewport ?? {};
  const [highest, lowest] = [offsetTop + MARGIN, offsetTop + height - MARGIN - box.height];
  const goesAbove = prefersAbove || below > lowest;
  const top = goesAbove && above >= highest ? above : below;
  return {
    left: Math.max(MARGIN, Math.min(left, window.innerWidth - MARGIN - box.width)),
    top: Math.max(highest, Math.min(top, lowest)),
  };
}

function belongsTo(popover: Element, anchor: Anchor, target: Element): boolean {
  if (popover.contains(target) || ("current" in anchor && anchor.current?.contains(target))) return true;
  // A popover opened from this one stands after it in the document.
  const other = target.closest("[data-popover]");
  return other !== null && (popover.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) > 0;
}

/** A small floating surface beside what opened it. A press outside, Escape or the back action closes it. */
export function Popover(props: PopoverProps) {
  const {
    anchor,
    onClose,
    children,
    align = "start",
    above = false,
    label,
    role = "dialog",
    className,
  } = props;
  const box = useRef<HTMLDivElement>(null);
  // It has its place before the first paint. Hidden until then, nothing inside could take the focus.
  const [position, setPosition] = useState<CSSProperties>({ left: 0, top: 0 });
  const [ownPriority] = useState(() => priorityOnTop(LAYERS.popover));
  const latest = useRef({ anchor, onClose });
  latest.current = { anchor, onClose };
  useBackDismiss(true, onClose, props.priority ?? ownPriority);

  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const update = () =>
      setPosition(place(latest.current.anchor, element.getBoundingClientRect(), align, above));
    const followScrolling = ({ target }: Event) => {
      const { anchor } = latest.current;
      if ("current" in anchor && target instanceof Node && target.contains(anchor.current)) update();
    };
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element);
    const viewport = window.visualViewport ?? window;
    viewport.addEventListener("resize", update);
    document.addEventListener("scroll", followScrolling, true);
    return () => {
      observer.disconnect();
      viewport.removeEventListener("resize", update);
      document.removeEventListener("scroll", followScrolling, true);
    };
  }, [align, above]);

  useEffect(() => {
    const element = box.current;
    if (!element) return;
    const onPress = ({ target }: Pick<Event, "target">) => {
      const { anchor, onClose } = latest.current;
      if (target instanceof Element && !belongsTo(element, anchor, target)) onClose();
    };
    // Of a press into a frame, the page sees only that the focus goes there. One that is loading takes it unasked.
    const followFocus = () => {
      const target = document.activeElement;
      if (target?.matches("iframe:hover")) onPress({ target });
    };
    let pause: ReturnType<typeof setTimeout>;
    const onBlur = () => {
      // Firefox names the frame only afterwards.
      pause = setTimeout(followFocus);
    };
    // It stands at the end of the document, where Tab would never come from its anchor.
    const onKeyDown = (event: KeyboardEvent) => keepTabInside(event, element);
    document.addEventListener("pointerdown", onPress, true);
    document.addEventListener("keydown", onKeyDown);
    window.addEventListener("blur", onBlur);
    return () => {
      clearTimeout(pause);
      window.removeEventListener("blur", onBlur);
      document.removeEventListener("pointerdown", onPress, true);
      document.removeEventListener("keydown", onKeyDown);
    };
  }, []);
  useFocusBack();
  useEffect(() => {
    const element = box.current;
    if (!element || !documentIn(document.activeElement)) return;
    // Of the keys pressed in a frame it hears none, not even Escape.
    element.tabIndex = -1;
    element.focus({ preventScroll: true });
  }, []);

  return createPortal(
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: every role that can be given takes a name
    <div
      ref={box}
      data-popover
      role={role}
      aria-label={label}
      style={{ ...position, zIndex: LAYERS.popover.zIndex }}
      className={classes(
        "fixed max-h-[min(480px,calc(var(--mobile-viewport-height,100dvh)-16px))] max-w-[calc(100vw-16px)] overflow-y-auto rounded-lg border border-line bg-raised text-ink shadow-floating outline-none",
        className,
      )}
    >
      {children}
    </div>,
    document.body,
  );
}
