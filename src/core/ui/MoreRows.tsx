import { type ReactNode, useEffect, useRef, useState } from "react";

interface MoreRowsProps {
  label: string;
  /** Stands before the numbers. */
  lead?: string;
  shown: number;
  total: number;
  onMore(): void;
}

/** Brings the next rows when it is pressed, or by itself before the end of the list comes into sight. */
export function MoreRows({ label, lead, shown, total, onMore }: MoreRowsProps) {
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
        <MoreRows label="继续加载" shown={limit} total={items.length} onMore={() => setLimit(limit + STEP)} />
      )}
    </>
  );
}
