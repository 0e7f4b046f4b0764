/** Where an arrow key leads in a list of `count` options from `active` (-1: none). Nothing for any other key. */
export function optionAfterKey(key: string, active: number, count: number, stopsAtEnds = false) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[key];
  if (!step || count === 0) return undefined;
  if (active < 0) return step > 0 ? 0 : count - 1;
  return stopsAtEnds ? Math.max(0, Math.min(active + step, count - 1)) : (active + step + count) % count;
}
