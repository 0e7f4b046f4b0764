import type { ThreadListItem } from "common/webmail";

export interface Place {
  id: string;
  before?: ThreadListItem;
  after?: ThreadListItem;
}

/** A thread that has left the list, read or moved away, keeps the neighbours that it had. */
export function placeInList(
  threads: ThreadListItem[],
  openId: string | null,
  known?: Place,
): Place | undefined {
  const id = openId ?? known?.id;
  const index = threads.findIndex((thread) => thread.id === id);
  if (id && index >= 0) return { id, before: threads[index - 1], after: threads[index + 1] };
  return id === known?.id ? known : undefined;
}

/** Without a mark the walk begins at the anchor, or else at the end from which it leads into the list. */
export function indexAfterStep(count: number, marked: number, anchor: number, step: number) {
  if (marked >= 0) return Math.min(Math.max(marked + step, 0), count - 1);
  if (anchor >= 0) return anchor;
  return step < 0 ? count - 1 : 0;
}
