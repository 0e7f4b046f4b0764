import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";

interface MoreRowsProps {
  label: string;
  /** Stands before the numbers. */
  lead?: string;
  shown: number;
  total: number;
  onMore(): void;
  /** Draws that many. With it the list is printed whole. */
  show?(count: number): void;
}

/** Brings the next rows when it is pressed, or by itself before the end of the list comes into sight. */
export function MoreRows({ label, lead, shown, total, onMore, show }: MoreRowsProps) {
  const button = useRef<HTMLButtonElement>(null);
  const latest = useRef(onMore);
  latest.current = onMore;

  // biome-ignore lint/correctness/useExhaustiveDependencies: where it is still near after new rows came, it brings more
  useEffect(() => {
    if (!button.current || typeof IntersectionObserver === "undefined") return;
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && latest.current(),
      { root: button.current.closest("[data-scroller]"), rootMargin: "320px 0px" },
    );
    observer.observe(button.current);
    return () => observer.disconnect();
  }, [shown, total]);

  const drawAll = useEffectEvent(() => {
    if (!show || !button.current?.closest("[data-printed]")) return;
    // The browser prints what stands there when the event ends.
    flushSync(() => show(total));
    // With all its rows a long list would answer each press late.
    window.addEventListener("afterprint", () => show(shown), { once: true });
  });
  useEffect(() => {
    const onPrint = () => drawAll();
    window.addEventListener("beforeprint", onPrint);
    return () => window.removeEventListener("beforeprint", onPrint);
  }, []);

  return (
    <button
      ref={button}
      type="button"
      className="flex h-11 w-full shrink-0 rounded-md items-center justify-center text-muted text-sm hover:bg-hover focus-visible:-outline-offset-2"
      onClick={onMore}
    >
      {label}（{lead}
      {shown} / {total}）
    </button>
  );
}

/** Small, since several such lists stand side by side. */
const STEP = 30;

interface PagedProps<Item> {
  items: Item[];
  /** How many it draws at first, where it takes up what was drawn before. */
  drawn?: number;
  children(shown: Item[]): ReactNode;
}

/** Draws a long list in steps, where nobody else needs to know how far it has come. */
export function Paged<Item>({ items, drawn = 0, children }: PagedProps<Item>) {
  const [limit, setLimit] = useState(Math.max(STEP, drawn));
  return (
    <>
      {children(items.slice(0, limit))}
      {limit < items.length && (
        <MoreRows
          label="继续加载"
          shown={limit}
          total={items.length}
          onMore={() => setLimit(limit + STEP)}
          show={setLimit}
        />
      )}
    </>
  );
}
