import { type ComponentType, createElement, use } from "react";
import { once } from "../async/once";
import { serverAnswers } from "../host";

type Load<Props> = () => Promise<{ default: ComponentType<Props> }>;

/**
 * A piece of the client whose code is fetched at its first showing, or ahead by `preload`. Once the code is there it
 * shows at once: React holds its own lazy pieces back for 300 ms, and what is typed meanwhile is lost.
 */
export function fetched<Props extends object>(load: Load<Props>) {
  let Arrived: ComponentType<Props> | undefined;
  const preload = once(async () => {
    Arrived = (await load()).default;
    return Arrived;
  });
  /** Asked for again, a file that is missing would be waited for without end. */
  let shown: ReturnType<typeof preload> | undefined;

  function codeToShow() {
    if (Arrived && !shown) return Arrived;
    // What has waited once goes on asking React, which then answers at once.
    shown ??= preload();
    return use(shown);
  }
  return Object.assign((props: Props) => createElement(codeToShow(), props), { preload });
}

/** Until then the first page has the network to itself. */
const FETCH_AFTER_MS = 1500;

/**
 * A piece of a page whose code comes after the first paint, whether somebody opens it or not, so that it also opens
 * without a network.
 */
export function later<Props extends object>(load: Load<Props>) {
  const piece = fetched<Props>(async () => {
    try {
      return await load();
    } catch {
      // A failed import would take the whole page down, so it waits for a server that is away. With the server there
      // the file is gone for good: a newer build has taken its place, and only a reload helps.
      await serverAnswers();
      return load();
    }
  });
  setTimeout(() => piece.preload().catch(() => {}), FETCH_AFTER_MS);
  return piece;
}
