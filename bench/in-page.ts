// These functions run inside the measured page. They travel as text, so each stands on its own.

/**
 * Resolves with the page's clock at the end of the first frame in which `isShown` holds. It looks whenever the
 * document or a field changes: looking at every frame would keep frames coming, and add the wait for the next one.
 */
export function whenPainted(isShown: () => unknown) {
  return new Promise<number>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`Never shown: ${isShown}`)), 30_000);
    const observer = new MutationObserver(look);
    function look() {
      if (!isShown()) return;
      clearTimeout(timer);
      observer.disconnect();
      removeEventListener("input", look);
      requestAnimationFrame(() => {
        // What a frame posts runs once that frame is laid out and painted.
        const after = () => resolve(performance.now());
        // biome-ignore lint/suspicious/noExplicitAny: the scheduler is not in every version of the DOM's types
        (window as any).scheduler.postTask(after, { priority: "user-blocking" });
      });
    }
    observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
    addEventListener("input", look);
  });
}

/** Resolves with the time at which the next input reached the browser, however long the page let it wait. */
export function whenInput() {
  return new Promise<number>((resolve) => {
    for (const type of ["pointerdown", "keydown", "beforeinput", "wheel"])
      addEventListener(type, (event) => resolve(event.timeStamp), { capture: true, once: true });
  });
}

interface Fiber {
  flags: number;
  child: Fiber | null;
  sibling: Fiber | null;
  alternate: Fiber | null;
}

export interface Draws {
  /** How often a React component ran and was committed. */
  components: number;
  /** How many changes the document saw. */
  mutations: number;
}

/** Takes the place of React's developer tools, which hear of every commit. Counts only while `window.draws` is set. */
export function listenToReact() {
  const PERFORMED_WORK = 1;
  function count(fiber: Fiber): number {
    let drawn = fiber.flags & PERFORMED_WORK;
    // The same first child as before: nothing below was looked at.
    if (fiber.child !== fiber.alternate?.child)
      for (let child = fiber.child; child; child = child.sibling) drawn += count(child);
    return drawn;
  }
  Object.assign(window, {
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot(_: number, root: { current: Fiber }) {
        const { draws } = window as { draws?: Draws };
        if (draws) draws.components += count(root.current);
      },
    },
  });
}

export function startCounting() {
  const draws: Draws = { components: 0, mutations: 0 };
  const observer = new MutationObserver((records) => {
    draws.mutations += records.length;
  });
  observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
  Object.assign(window, { draws });
  return {
    stop() {
      observer.disconnect();
      Object.assign(window, { draws: undefined });
      return draws;
    },
  };
}

/** On a busy machine the timers that fetch code ahead would come before the first paint, which they are meant to follow. */
export function dropSlowTimers() {
  const start = window.setTimeout;
  Object.assign(window, {
    setTimeout: (callback: () => void, delay = 0, ...rest: unknown[]) =>
      start(delay >= 500 && delay < 30_000 ? () => {} : callback, delay, ...rest),
  });
}
