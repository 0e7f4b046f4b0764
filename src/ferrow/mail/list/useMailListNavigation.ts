import type { ThreadListItem } from "common/webmail";
import { useEffect, useRef, useState } from "react";
import { useHotkey } from "../../keys/hotkeys";
import { indexAfterStep } from "./walking";

const REPEAT_MS = 100;

interface KeyedList {
  threads: ThreadListItem[];
  openId: string | null;
  /** With `isLanding` an arrow led there, rather than Enter. */
  open(thread: ThreadListItem, isLanding: boolean): void;
}

/** The list's keys while no thread is open. Gives the id of the marked row. */
export function useMailListNavigation({ threads, openId, open }: KeyedList) {
  const [markedId, setMarkedId] = useState<string | null>(null);
  const anchorId = useRef<string>(undefined);
  const lastRepeat = useRef(0);
  const indexOf = (id?: string | null) => threads.findIndex((thread) => thread.id === id);

  // The next walk begins at the thread that was open last, however it was reached.
  useEffect(() => {
    if (!openId) return;
    anchorId.current = openId;
    setMarkedId((marked) => (marked === openId ? marked : null));
  }, [openId]);

  const moveBy = (step: number) => (event: KeyboardEvent) => {
    if (event.repeat && event.timeStamp - lastRepeat.current < REPEAT_MS) return;
    if (event.repeat) lastRepeat.current = event.timeStamp;
    const thread =
      threads[indexAfterStep(threads.length, indexOf(markedId), indexOf(anchorId.current), step)];
    if (!thread || thread.id === markedId) return;
    setMarkedId(thread.id);
    // Enter now belongs to the mark, not to the button that was pressed last.
    (document.activeElement as HTMLElement | null)?.blur();
    if (!event.repeat) open(thread, true);
  };

  function openMarked(event: KeyboardEvent) {
    const marked = threads[indexOf(markedId)];
    if (!marked || (event.target as Element).closest("button, a")) return;
    event.preventDefault();
    open(marked, false);
  }

  const enabled = !openId;
  useHotkey("ArrowUp", moveBy(-1), { enabled, preventDefault: true });
  useHotkey("ArrowDown", moveBy(1), { enabled, preventDefault: true });
  useHotkey("k", moveBy(-1), { enabled });
  useHotkey("j", moveBy(1), { enabled });
  useHotkey("Enter", openMarked, { enabled });
  useHotkey("Escape", () => setMarkedId(null), { enabled, preventDefault: true });

  return markedId;
}
