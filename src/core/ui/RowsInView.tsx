import {
  type ComponentProps,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classes } from "./classes";

/** Rows drawn above and below those in view, and the step in which the drawn ones follow the scrolling. */
const SPARE_ROWS = 4;

interface RowsInViewProps<Item> extends Omit<ComponentProps<"ul">, "children"> {
  items: readonly Item[];
  rowHeight: number;
  /** The `id` of the item that is open. Its row is scrolled into view, once. */
  currentId?: number;
  /** For a list that is loaded in steps: the length that it will have, and who is told how far the drawn rows go. */
  total?: number;
  onReach?(row: number): void;
  /** An `li` of exactly that height, with its key. */
  children(item: Item): ReactNode;
}

/** A scrolling list of any length that draws only the rows in view. The classes go to the box that scrolls. */
export function RowsInView<Item extends object>({
  items,
  rowHeight,
  currentId,
  total = items.length,
  onReach,
  children,
  className,
  ...rest
}: RowsInViewProps<Item>) {
  const box = useRef<HTMLDivElement>(null);
  const [step, setStep] = useState(0);
  const count = 3 * SPARE_ROWS + Math.ceil(Math.max(screen.height, innerHeight) / rowHeight);
  const first = Math.max(0, Math.min((step - 1) * SPARE_ROWS, total - count));
  const end = first + count;
  useEffect(() => {
    if (end >= items.length) onReach?.(end);
  }, [end, items, onReach]);

  const current = currentId ? items.findIndex((item) => "id" in item && item.id === currentId) : -1;
  const listedId = current < 0 ? undefined : currentId;
  // Not whenever the row moves: the user may have scrolled elsewhere when others arrive above it.
  const reveal = useEffectEvent(() => {
    if (!box.current) return;
    const { scrollTop, clientHeight } = box.current;
    const top = current * rowHeight;
    if (top + rowHeight <= scrollTop || top >= scrollTop + clientHeight)
      box.current.scrollTop = top - (clientHeight - rowHeight) / 2;
  });
  useLayoutEffect(() => {
    if (listedId) reveal();
  }, [listedId]);

  return (
    <div
      ref={box}
      className={classes("min-h-0 overflow-y-auto [overflow-anchor:none]", className)}
      onScroll={({ currentTarget }) => setStep(Math.floor(currentTarget.scrollTop / rowHeight / SPARE_ROWS))}
    >
      <ul {...rest} style={{ height: total * rowHeight, paddingTop: first * rowHeight }}>
        {items.slice(first, end).map((item) => children(item))}
      </ul>
    </div>
  );
}
