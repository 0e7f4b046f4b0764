import { type ComponentType, useEffect, useState } from "react";

const FETCH_AFTER_MS = 1500;
const RETRY_AFTER_MS = 60_000;

/**
 * A component that nobody waits for. Its code leaves the network to the first page, and is asked for again when it
 * does not come.
 */
export function useLateComponent<Props>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  isWanted: boolean,
): ComponentType<Props> | undefined {
  const [Component, setComponent] = useState<ComponentType<Props>>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: `load` is always the same import
  useEffect(() => {
    if (!isWanted) return;
    const fetchCode = () =>
      load().then(
        (module) => setComponent(() => module.default),
        () => {
          timer = setTimeout(fetchCode, RETRY_AFTER_MS);
        },
      );
    let timer = setTimeout(fetchCode, FETCH_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isWanted]);
  return Component;
}
