import type { Message } from "./records";

const SYNC_PAUSE_MS = 1000;

export type Events = ReturnType<typeof createEvents>;

/** A listener that fails must not fail the change that it is told of. */
function tell<Value>(listeners: Iterable<(value: Value) => unknown>, value: Value) {
  for (const listener of [...listeners]) (async () => listener(value))().catch(console.error);
}

/** Listeners hear of a change after it has been stored. */
export function createEvents() {
  const changeListeners = new Set<(owner: number) => unknown>();
  const arrivalListeners = new Set<(message: Message) => unknown>();
  const startedAt = Date.now();
  const counts = new Map<number, number>();
  /** Owners who heard of a sync within the last second, and whether more has changed since. */
  const pausing = new Map<number, boolean>();

  function listen<Listener>(listeners: Set<Listener>, listener: Listener) {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  }

  /** The number of the last change. It begins elsewhere at each start, so that no number means two states. */
  const changes = (owner: number) => counts.get(owner) ?? startedAt;

  function changed(owner: number) {
    counts.set(owner, changes(owner) + 1);
    tell(changeListeners, owner);
  }

  function changedBySync(owner: number) {
    const isPausing = pausing.has(owner);
    pausing.set(owner, isPausing);
    if (isPausing) return;
    changed(owner);
    setTimeout(() => {
      const hasMore = pausing.get(owner);
      pausing.delete(owner);
      if (hasMore) changedBySync(owner);
    }, SYNC_PAUSE_MS).unref();
  }

  return {
    changes,
    changed,
    changedBySync,
    arrived: (message: Message) => tell(arrivalListeners, message),
    /** Something of this user's mail has changed; during a sync at most once a second. Gives what ends it. */
    onChange: (owner: number, listener: () => unknown) =>
      listen(changeListeners, (whose) => whose === owner && listener()),
    /** A mail has come after its mailbox was connected: never own mail, spam, or one of the first fill. */
    onArrival: (listener: (message: Message) => unknown) => listen(arrivalListeners, listener),
  };
}
