interface Polling<Answer> {
  firstAfterMs: number;
  everyMs: number;
  /** Further events of the window that ask at once. */
  events?: string[];
  ask(): Promise<Answer>;
  take(answer: Answer): void;
}

/**
 * Asks the server again and again, and whenever the user comes back to the page, until the returned function is called.
 * A failure is silent: the next time is near.
 */
export function startPolling<Answer>(polling: Polling<Answer>): () => void {
  const { firstAfterMs, everyMs, events = [], ask, take } = polling;
  const life = new AbortController();
  const { signal } = life;
  let running = false;

  async function check() {
    if (running || !navigator.onLine) return;
    running = true;
    try {
      const answer = await ask();
      if (!signal.aborted) take(answer);
    } catch {
      // What is shown stays.
    } finally {
      running = false;
    }
  }

  const timer = setTimeout(check, firstAfterMs);
  const interval = setInterval(check, everyMs);
  for (const event of ["focus", "online", ...events]) window.addEventListener(event, check, { signal });
  const onVisible = () => document.visibilityState === "visible" && check();
  document.addEventListener("visibilitychange", onVisible, { signal });

  return () => {
    life.abort();
    clearTimeout(timer);
    clearInterval(interval);
  };
}
