import { type ComponentType, createElement, use, useEffect, useState } from "react";
import { once } from "../async/once";
import { serverAnswers } from "../host";
import { isFirefox } from "../isFirefox";

/** Until then the first page has the network to itself. */
const FETCH_AFTER_MS = 1500;

/**
 * A failed import would take the whole page down, so it waits for a server that is away. With the server there the file
 * is gone for good: a newer build has taken its place, and only a reload helps.
 */
const loadPatiently = <Code>(load: () => Promise<Code>) => load().catch(() => serverAnswers().then(load));

/**
 * A piece of a page whose code comes after the first paint, whether somebody opens it or not, so that it also opens
 * without a network. Once the code is there it shows at once: React holds its own lazy pieces back for 300 ms, and what
 * is typed meanwhile is lost. `preload` fetches it sooner, where somebody is about to open the piece.
 */
export function later<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let Arrived: ComponentType<Props> | undefined;
  const fetchCode = once(async () => {
    const code = await loadPatiently(load);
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
  return Object.assign((props: Props) => createElement(codeToShow(), props), { preload: fetchCode });
}

/**
 * A piece that comes unasked, such as a reminder. Nobody waits for it, so the code of the first page goes before, and
 * the page does without it when its file is missing.
 */
export function unasked<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  const fetchCode = once(async () => {
    // It would never ask again for a script whose import has failed.
    if (isFirefox()) await serverAnswers();
    return loadPatiently(load);
  });
  return (props: Props) => {
    const [Piece, setPiece] = useState<ComponentType<Props>>();
    useEffect(() => {
      const fetchPiece = () =>
        fetchCode().then(
          (code) => setPiece(() => code.default),
          () => {},
        );
      const timer = setTimeout(fetchPiece, FETCH_AFTER_MS);
      return () => clearTimeout(timer);
    }, []);
    return Piece && createElement(Piece, props);
  };
}
