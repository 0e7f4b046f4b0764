/**
 * Lets some work run at once and the rest wait. Whoever came last is next: in the order of coming, everybody would wait
 * behind the hundreds of tries that a stranger may send.
 */
export function createTurns(atOnce: number) {
  const waiting: (() => void)[] = [];
  let free = atOnce;

  return async <T>(work: () => Promise<T>) => {
    if (free > 0) free--;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await work();
    } finally {
      const takeOver = waiting.pop();
      if (takeOver) takeOver();
      else free++;
    }
  };
}
