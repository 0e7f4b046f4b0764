import { type ComponentType, createElement, Suspense, use, useEffect, useState } from "react";
import { once } from "../async/once";
import { serverAnswers } from "../host";

/** Until then the first page has the network to itself. */
const FETCH_AFTER_MS = 1500;

/**
 * A piece of a page whose code comes after the first paint, whether somebody opens it or not, so that it also opens
 * without a network. Once the code is there it shows at once: React holds its own lazy pieces back for 300 ms, and what
 * is typed meanwhile is lost.
 */
export function later<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let Arrived: ComponentType<Props> | undefined;
  const fetchCode = once(async () => {
    // A failed import would take the whole page down, so it waits for a server that is away. With the server there
    // the file is gone for good: a newer build has taken its place, and only a reload helps.
    const code = await load().catch(() => serverAnswers().then(load));
    Arrived = code.default;
    return Arrived;
  });
  setTimeout(() => fetchCode().catch(() => {}), FETCH_AFTER_MS);

  /** Asked for again, a file that is missing would be waited for without end. */
  let shown: ReturnType<typeof fetchCode> | undefined;
  function codeToShow() {
    if (Arrived && !shown) return Arrived;
    // What has waited once goes on asking React, which then answers at once.
    shown ??= fetchCode();
    return use(shown);
  }
  return (props: Props) => createElement(codeToShow(), props);
}

/** A piece that comes unasked, such as a reminder. Nobody waits for it, so the code of the first page goes before. */
export function unasked<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  const Piece = later(load);
  return (props: Props) => {
    const [isDue, setDue] = useState(false);
    useEffect(() => {
      const timer = setTimeout(setDue, FETCH_AFTER_MS, true);
      return () => clearTimeout(timer);
    }, []);
    return isDue && createElement(Suspense, null, createElement(Piece, props));
  };
}
