import { type ReactNode, useLayoutEffect, useRef } from "react";
import type { ThreadNavigation } from "../thread-navigation";

const SHIFTS = { previous: -25, next: 25 };
const TIMING = { duration: 80, easing: "cubic-bezier(0.4, 0, 0.2, 1)" };

let shift = 0;

/** The same moves, each of which says from which side its thread comes in. */
export function withSlideDirection(navigation: ThreadNavigation): ThreadNavigation {
  const move = (direction: keyof typeof SHIFTS) => () => {
    shift = SHIFTS[direction];
    navigation[direction]();
  };
  return { ...navigation, previous: move("previous"), next: move("next") };
}

/** Keeps what React is about to remove on screen for the moment in which it fades. */
function fadeOut(pane: HTMLElement, stage: HTMLElement) {
  const { scrollTop } = pane;
  const gone = { opacity: 0, translate: `${-shift}px` };
  queueMicrotask(() => {
    if (pane.isConnected) return;
    pane.inert = true;
    stage.append(pane);
    pane.scrollTop = scrollTop;
    pane.animate([gone], TIMING).onfinish = () => pane.remove();
  });
}

interface SlideProps {
  isAnimated: boolean;
  children: ReactNode;
}

/** The scrolling pane of one thread. Its parent is the stage on which threads change. */
export function Slide({ isAnimated, children }: SlideProps) {
  const pane = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = pane.current;
    const stage = element?.parentElement;
    if (!isAnimated || !element || !stage || matchMedia("(prefers-reduced-motion: reduce)").matches) return;
    element.animate([{ offset: 0, opacity: 0, translate: `${shift}px` }], TIMING);
    shift = 0;
    return () => fadeOut(element, stage);
  }, [isAnimated]);
  return (
    <div ref={pane} className="mail-scroll-area absolute inset-0">
      {children}
    </div>
  );
}
