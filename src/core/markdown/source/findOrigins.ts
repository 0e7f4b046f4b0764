import { sharedEnds } from "common/difference";

interface HasText {
  text: string;
}

/** For each line the place of the old one that it is, or that it was before an edit. */
export function findOrigins(lines: HasText[], old: HasText[]): (number | undefined)[] {
  const origins: (number | undefined)[] = Array(lines.length).fill(undefined);
  const shared = sharedEnds(lines, old, (line, oldLine) => line.text === oldLine.text);
  const { start } = shared;
  const end = lines.length - shared.end;
  for (let at = 0; at < start; at += 1) origins[at] = at;
  for (let at = end; at < lines.length; at += 1) origins[at] = at + old.length - lines.length;

  const unused = new Map<string | undefined, Set<number>>();
  for (let at = start; at < old.length - shared.end; at += 1) {
    const places = unused.get(old[at]?.text) ?? new Set();
    unused.set(old[at]?.text, places.add(at));
  }
  const take = (at: number, place: number | undefined) => {
    if (place !== undefined && unused.get(old[place]?.text)?.delete(place)) origins[at] = place;
  };
  const behindLast = (at: number) => (at === 0 ? 0 : (origins[at - 1] ?? Number.NaN) + 1);
  const beforeNext = (at: number) => (at === lines.length - 1 ? old.length : (origins[at + 1] ?? 0)) - 1;

  for (let at = start; at < end; at += 1) {
    const text = lines[at]?.text;
    // Of equal lines rather the one that goes on behind the last.
    if (old[behindLast(at)]?.text === text) take(at, behindLast(at));
    if (origins[at] === undefined) take(at, unused.get(text)?.values().next().value);
  }
  // What is left was edited: it begins or ends as before, or it stands before the same line.
  for (let at = start; at < end; at += 1) {
    const [text = "", before = ""] = [lines[at]?.text, old[behindLast(at)]?.text];
    const isAlike = text[0] === before[0] || text.at(-1) === before.at(-1);
    if (origins[at] === undefined && isAlike) take(at, behindLast(at));
  }
  for (let at = end - 1; at >= start; at -= 1) if (origins[at] === undefined) take(at, beforeNext(at));
  return origins;
}
