import { type ComponentType, lazy } from "react";

const RETRY_MS = 3000;

/** Asks again until the code is there. A failed import would take the whole page down. */
async function fetchCode<Module>(load: () => Promise<Module>): Promise<Module> {
  for (;;) {
    try {
      return await load();
    } catch {
      await new Promise<void>((resolve) => {
        const again = () => {
          window.removeEventListener("online", again);
          clearTimeout(timer);
          resolve();
        };
        const timer = setTimeout(again, RETRY_MS);
        window.addEventListener("online", again);
      });
    }
  }
}

/**
 * A piece of the page whose code comes after the first paint. It is fetched as soon as the browser has time, so that
 * the piece also opens without a network.
 */
export function later<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let fetched: ReturnType<typeof load> | undefined;
  const fetchOnce = () => {
    fetched ??= fetchCode(load);
    return fetched;
  };
  if ("requestIdleCallback" in window) requestIdleCallback(fetchOnce, { timeout: 3000 });
  else setTimeout(fetchOnce, 1000);
  return lazy(fetchOnce);
}
