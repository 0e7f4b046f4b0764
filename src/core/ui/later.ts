import { type ComponentType, lazy } from "react";
import { serverAnswers } from "../host";

/** Until then the first page has the network to itself. */
const FETCH_AFTER_MS = 1500;

/**
 * Waits for a server that is away, since a failed import would take the whole page down. With the server there the
 * file is gone for good: a newer build has taken its place, and only a reload helps.
 */
async function fetchCode<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await load();
  } catch {
    await serverAnswers();
    return load();
  }
}

/**
 * A piece of the page whose code comes after the first paint, whether somebody opens it or not, so that it also opens
 * without a network.
 */
export function later<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let code: ReturnType<typeof load> | undefined;
  const fetchOnce = () => {
    code ??= fetchCode(load);
    return code;
  };
  setTimeout(() => fetchOnce().catch(() => {}), FETCH_AFTER_MS);
  return lazy(fetchOnce);
}
