import { type RefObject, useEffectEvent, useLayoutEffect, useState } from "react";
import { documentIn, focusedIn, TEXT_FIELD } from "./viewport";

export type Place = "top" | "bottom";
export type Box = Pick<DOMRect, "top" | "bottom" | "left" | "right">;

/** Where the user types: the field, or in one that fills the window the line with the cursor. */
function typedPlace(page: Document): Box | null {
  const field = page.activeElement as HTMLElement | null;
  if (!field) return null;
  const box = field.getBoundingClientRect();
  const framed = documentIn(field);
  if (framed) {
    const typed = typedPlace(framed);
    return (
      typed &&
      new DOMRect(
        typed.left + box.left,
        typed.top + box.top,
        typed.right - typed.left,
        typed.bottom - typed.top,
      )
    );
  }
  if (!field.matches(TEXT_FIELD)) return null;
  const selection = page.getSelection();
  if (!field.isContentEditable || box.height < innerHeight / 2 || !selection?.rangeCount) return box;
  const range = selection.getRangeAt(0);
  const line = range.getBoundingClientRect();
  const block = range.startContainer;
  // An empty line has no text to measure.
  return line.height === 0 && "getBoundingClientRect" in block
    ? (block as Element).getBoundingClientRect()
    : line;
}

const overlap = (one: Box, other: Box) =>
  one.top < other.bottom && one.bottom > other.top && one.left < other.right && one.right > other.left;

interface Moving {
  home: Place;
  /** What it takes up at a place. */
  boxAt(element: HTMLElement, place: Place): Box;
  /** With another list it looks anew. */
  shown?: readonly unknown[];
  /** Of what stays long. On another page it is at home again, and once the field is gone. */
  page?: string;
}

/**
 * For what comes over the page unasked. It leaves its home when it would cover there what is being typed, and does not
 * come back under the pointer of somebody who goes from the field to a button: what stays long does so once the field is
 * gone, and a message never.
 */
export function useClearPlace(ref: RefObject<HTMLElement | null>, { home, boxAt, shown, page }: Moving) {
  const [moved, setMoved] = useState<{ page?: string; place: Place; madeWayFor?: Element | null }>({
    page,
    place: home,
  });
  const place = moved.page === page ? moved.place : home;

  const keepClear = useEffectEvent(() => {
    const element = ref.current;
    if (!element?.childElementCount) {
      if (place !== home) setMoved({ page, place: home });
      return;
    }
    const typed = typedPlace(document);
    const other = place === "top" ? "bottom" : "top";
    const covers = (where: Place) => typed && overlap(boxAt(element, where), typed);
    if (covers(place) && !covers(other)) setMoved({ page, place: other, madeWayFor: focusedIn(document) });
    else if (page && place !== home && moved.madeWayFor?.getClientRects().length === 0)
      setMoved(covers(home) ? { ...moved, madeWayFor: focusedIn(document) } : { page, place: home });
  });

  useLayoutEffect(() => {
    if (!moved.madeWayFor) return;
    // It hears of a field that is taken away, too.
    const leaving = new ResizeObserver(() => keepClear());
    leaving.observe(moved.madeWayFor);
    return () => leaving.disconnect();
  }, [moved.madeWayFor]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what has come may cover the field
  useLayoutEffect(() => {
    if (!ref.current) return;
    const listening = new AbortController();
    // Held here, a frame that is gone would stay in memory with all its page.
    const followed = new WeakSet<Document>();
    function follow(page: Document) {
      if (followed.has(page)) return;
      followed.add(page);
      for (const type of ["focusin", "selectionchange", "scroll"])
        page.addEventListener(type, look, { signal: listening.signal, capture: true, passive: true });
    }
    function look() {
      const framed = documentIn(document.activeElement);
      if (framed) follow(framed);
      keepClear();
    }
    follow(document);
    // The focus has gone into a frame.
    window.addEventListener("blur", look, { signal: listening.signal });
    look();
    // The keyboard opens, or the window or what is shown gets another size.
    const resizing = new ResizeObserver(look);
    resizing.observe(ref.current);
    return () => {
      listening.abort();
      resizing.disconnect();
    };
  }, [ref, shown]);

  return place;
}
