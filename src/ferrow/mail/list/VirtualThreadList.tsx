import { useVirtualizer } from "@tanstack/react-virtual";
import type { ThreadListItem } from "common/webmail";
import { type CSSProperties, Fragment, type ReactNode, useEffect, useEffectEvent, useRef } from "react";

const THREAD_ROW_HEIGHT = 78;
const NEAR_TOP_ROWS = 10;

interface VirtualThreadListProps {
  threads: ThreadListItem[];
  rowHeight?: number;
  /** The row that is brought into view whenever it becomes another. */
  revealedId: string | null;
  /** With fewer rows than this below the last one drawn, `loadMore` is called. */
  reserve: number;
  loadMore(): void;
  /** Nothing loads, and nothing has failed: after a failure only scrolling asks again. */
  isSettled: boolean;
  empty: ReactNode;
  onRestNearTop?(): void;
  children(thread: ThreadListItem): ReactNode;
}

/** All rows are equally high and follow each other, so that a row that leaves changes no other. */
export function VirtualThreadList(props: VirtualThreadListProps) {
  const { threads, rowHeight = THREAD_ROW_HEIGHT, revealedId, reserve, isSettled, empty, children } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: threads.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    overscan: 3,
  });
  const rows = virtualizer.getVirtualItems();
  const first = rows[0]?.index ?? 0;
  const end = first + rows.length;

  const isRunningOut = threads.length - end < reserve;
  useEffect(() => {
    if (isRunningOut && isSettled) props.loadMore();
  });

  const restsNearTop = !virtualizer.isScrolling && rows.length > 0 && first < NEAR_TOP_ROWS;
  const tellRest = useEffectEvent(() => props.onRestNearTop?.());
  useEffect(() => {
    if (restsNearTop) tellRest();
  }, [restsNearTop]);

  const reveal = useEffectEvent((id: string | null) => {
    const index = threads.findIndex((thread) => thread.id === id);
    const box = scroller.current;
    if (index < 0 || !box?.clientHeight) return;
    const top = index * rowHeight;
    box.scrollTop = Math.min(top, Math.max(box.scrollTop, top + rowHeight - box.clientHeight));
  });
  useEffect(() => reveal(revealedId), [revealedId]);

  const size = {
    height: virtualizer.getTotalSize(),
    paddingTop: first * rowHeight,
    "--row-height": `${rowHeight}px`,
  };
  return (
    <div
      ref={scroller}
      id="mail-list-scroll"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within reach of the keys
      tabIndex={0}
      onScroll={isRunningOut ? props.loadMore : undefined}
      className="-outline-offset-2 h-full overflow-y-auto overflow-x-hidden [overflow-anchor:none] [scrollbar-width:none]"
    >
      {threads.length === 0 && empty}
      <div style={size as CSSProperties}>
        {threads.slice(first, end).map((thread) => (
          <Fragment key={thread.id}>{children(thread)}</Fragment>
        ))}
      </div>
    </div>
  );
}
