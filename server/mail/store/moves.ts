import { groupBy } from "common/groupBy";
import type { FolderRole } from "../records";

/** A shown copy of a message that is no draft. */
export interface MovableCopy {
  id: number;
  message: number;
  own: number;
  folder: number;
  role: FolderRole | null;
}

/** A role, or the id of a folder without one. */
export type Destination = FolderRole | number;

export interface Moves {
  moves: [copy: MovableCopy, to: Destination][];
  /** A message that gets a further copy, in the inbox. */
  copyToInbox?: number;
}

const all = (copies: MovableCopy[], to: Destination): Moves => ({ moves: copies.map((copy) => [copy, to]) });
const isThrownAway = ({ role }: MovableCopy) => role === "bin" || role === "spam";

function toInbox(copies: MovableCopy[]): Moves {
  const moves = new Map<MovableCopy, Destination>();
  for (const ofMessage of groupBy(copies, ({ message }) => message).values()) {
    const home = ofMessage[0]?.own ? "sent" : "inbox";
    const thrownAway = ofMessage.filter(isThrownAway);
    for (const copy of thrownAway) moves.set(copy, "inbox");
    // One copy is enough there: some servers keep a further one of every mail in the archive.
    const returning = thrownAway[0] ?? ofMessage.find(({ role }) => role !== "inbox");
    if (returning && !ofMessage.some(({ role }) => role === home)) moves.set(returning, home);
  }
  const placeOf = (copy: MovableCopy) => moves.get(copy) ?? copy.role;
  const latest = copies.at(-1);
  if (!latest || copies.some((copy) => placeOf(copy) === "inbox")) return { moves: [...moves] };
  const spare = copies.findLast((copy) => placeOf(copy) !== "sent");
  if (spare) moves.set(spare, "inbox");
  return { moves: [...moves], copyToInbox: spare ? undefined : latest.message };
}

/** Which copies of a thread, oldest first, go where when the user moves it. */
export function planMoves(copies: MovableCopy[], to: Destination): Moves {
  if (to === "inbox") return toInbox(copies);
  if (to === "bin") return all(copies, to);
  const received = copies.filter(({ own, role }) => !own || role === "inbox");
  if (to === "spam") return all(received, to);
  const outsideSent = copies.filter(({ role }) => role !== "sent");
  return all(outsideSent.length > 0 ? outsideSent : copies, to);
}
