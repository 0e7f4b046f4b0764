import { difference } from "common/difference";
import { isRecord, isText } from "common/json";
import { newId } from "common/new-id";

/**
 * A text in the composer that is a note of its own, because it came back from a failed recording or was typed
 * meanwhile. The server may have it already: under the same key it makes the note only once.
 */
export interface DraftPart {
  key: string;
  text: string;
}

const GAP = "\n\n";

export const isDraftParts = (value: unknown): value is DraftPart[] =>
  Array.isArray(value) && value.every((part) => isRecord(part) && isText(part.key) && isText(part.text));

export const joinParts = (parts: DraftPart[]) => parts.map(({ text }) => text).join(GAP);

/**
 * The parts after an edit of their joined text. A part is the same note for as long as something of it is left. Parts
 * become one when the gap between them is edited.
 */
export function editParts(parts: DraftPart[], text: string): DraftPart[] {
  const joined = joinParts(parts);
  const { start, removed } = difference(joined, text);
  const end = start + removed.length;
  let position = 0;
  const placed = parts.map((part) => {
    const from = position;
    const to = from + part.text.length;
    position = to + GAP.length;
    return { part, from, to };
  });
  const before = placed.filter(({ to }) => to + GAP.length <= start);
  const after = placed.filter(({ from }) => from - GAP.length >= end);
  const touched = placed.slice(before.length, placed.length - after.length);
  const left = touched.find(({ from, to }) => start > from || end < to);
  const edited = {
    key: left?.part.key ?? newId(),
    text: text.slice(touched[0]?.from, text.length - (joined.length - (touched.at(-1)?.to ?? 0))),
  };
  return [...before.map(({ part }) => part), edited, ...after.map(({ part }) => part)];
}
