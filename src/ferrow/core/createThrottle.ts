/** Runs at once, and once more at the end of every interval in which it was triggered again. */
export function createThrottle(action: () => void, intervalMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pending = false;

  function cancel() {
    clearTimeout(timer);
    timer = undefined;
    pending = false;
  }

  function trigger() {
    pending = timer !== undefined;
    if (pending) return;
    timer = setTimeout(() => {
      timer = undefined;
      if (pending) trigger();
    }, intervalMs);
    action();
  }

  return { trigger, cancel };
}
