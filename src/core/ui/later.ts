import { type ComponentType, createElement, lazy, useState } from "react";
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
  let Arrived: ComponentType<Props> | undefined;
  const fetchOnce = () => {
    code ??= fetchCode(load).then((module) => {
      Arrived = module.default;
      return module;
    });
    return code;
  };
  setTimeout(() => fetchOnce().catch(() => {}), FETCH_AFTER_MS);
  const Awaited = lazy(fetchOnce) as ComponentType<Props>;
  return (props: Props) => {
    // React holds a lazy piece back for 300 ms even when its code is there, and what is typed meanwhile is lost.
    const [Piece] = useState(() => Arrived ?? Awaited);
    return createElement(Piece, props);
  };
}
