import type { ThreadListItem } from "common/webmail";
import { useEffect, useLayoutEffect, useState } from "react";
import { showThread } from "../../core/address";
import { listNavigationRequestAtom, store } from "../../core/data/view-state";
import { threadNavigationAtom } from "../thread-navigation";
import { useSteadyHandler } from "./useSteadyHandler";
import { type Place, placeInList } from "./walking";

interface WalkedList {
  threads: ThreadListItem[];
  openId: string | null;
  open(thread: ThreadListItem): void;
  /** When a key has removed the last thread, the one before it opens. */
  turnsAtEnd?: boolean;
}

/** Lets the reader walk this list, and carries out the requests that keys leave behind. */
export function useReaderNavigation({ threads, openId, open, turnsAtEnd }: WalkedList) {
  const [place, setPlace] = useState<Place>();
  const now = placeInList(threads, openId, place);
  if (now?.id !== place?.id || now?.before !== place?.before || now?.after !== place?.after) setPlace(now);

  const previous = useSteadyHandler(() => now?.before && open(now.before));
  const next = useSteadyHandler((orPrevious?: boolean) => {
    const thread = now?.after ?? (orPrevious ? now?.before : undefined);
    if (thread) open(thread);
    else showThread(null);
  });

  const [hasPrevious, hasNext] = [Boolean(now?.before), Boolean(now?.after)];
  useLayoutEffect(
    () => store.set(threadNavigationAtom, { hasPrevious, hasNext, previous, next: () => next() }),
    [hasPrevious, hasNext, previous, next],
  );

  useEffect(
    () =>
      store.sub(listNavigationRequestAtom, () => {
        if (!store.get(listNavigationRequestAtom)) return;
        store.set(listNavigationRequestAtom, null);
        next(turnsAtEnd);
      }),
    [turnsAtEnd, next],
  );
}
