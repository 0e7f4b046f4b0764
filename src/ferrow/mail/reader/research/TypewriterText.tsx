/*
 * Shows a shimmering placeholder for a second, then reveals a text bit by bit at 20 ms a step. A
 * timer writes the count reached so far into state, and the render cuts the text there.
 */
import { cutText } from "common/text";
import { type CSSProperties, useEffect, useState } from "react";

const THINKING_MS = 1000;
const SIGN_MS = 20;

const TextShimmer = ({ children, seconds }: { children: string; seconds: number }) => (
  <p
    className="text-shimmer"
    style={{ "--spread": `${children.length * 2}px`, animationDuration: `${seconds}s` } as CSSProperties}
  >
    {children}
  </p>
);

/** Thinks for a moment, then types its text out. Another text needs another key. */
export function TypewriterText({ text }: { text: string }) {
  const [typed, setTyped] = useState<number>();
  // An empty text is done at the first count, 0.
  const isDone = typed !== undefined && typed >= text.length;

  // Depends on isDone alone, so the steps do not restart the clock. Once done, the cleanup stops
  // the timer and the next run returns early.
  useEffect(() => {
    if (isDone) return;
    const start = performance.now() + THINKING_MS;
    const timer = setInterval(() => {
      const elapsed = performance.now() - start;
      // Counted from the time passed, not from the ticks: at 205 ms it is 10, even if ticks were
      // late or lost.
      if (elapsed >= 0) setTyped(Math.floor(elapsed / SIGN_MS));
    }, SIGN_MS);
    return () => clearInterval(timer);
  }, [isDone]);

  if (typed === undefined) return <TextShimmer seconds={1}>Thinking...</TextShimmer>;
  return (
    <p className="typewriter w-full self-start whitespace-pre-wrap" data-done={isDone || undefined}>
      {cutText(text, typed)}
      {!isDone && <span className="ml-0.5 inline-block h-4 w-0.5 animate-pulse bg-muted align-middle" />}
    </p>
  );
}
