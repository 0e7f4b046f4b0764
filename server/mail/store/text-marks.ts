/**
 * A word that stands in few mails would have all of them read. So the texts of each run of 128 messages, in the order of
 * their ids, leave marks of the groups of signs that occur in them, and a search passes over a run without the marks of
 * its word. The marks only narrow down: a run that has none is read. A trigger takes them away when a text of the run
 * changes or goes.
 */
import type { Condition } from "../records";
import type { Store } from "./openStore";

/** `id >> 7` is a message's run, here and in the trigger. */
const MESSAGES = 128;
const BYTES = 2 ** 17 / 8;
/** More of them hardly tell more. */
const MOST_GROUPS = 8;
const FIRST_WIDE = 0x2e80;

/** Two signs of Chinese, or four letters, from every place in the text: each has a mark, which is a number of 17 bits. */
function eachMark(text: string, use: (mark: number) => void) {
  for (let start = 0; start < text.length; start++) {
    const end = start + (text.charCodeAt(start) < FIRST_WIDE ? 4 : 2);
    if (end > text.length) continue;
    let hash = 0;
    for (let at = start; at < end; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x9e3779b1);
    use(hash >>> 15);
  }
}

/** Marks the first run that is complete and has no marks. Wants a transaction. */
export function markNextRun(store: Store) {
  const next = store.get<{ run: number; newest: number | null }>(
    `SELECT min(run) AS run, (SELECT max(id) FROM messages) AS newest
    FROM (SELECT 0 AS run UNION ALL SELECT run + 1 FROM text_marks) WHERE run NOT IN (SELECT run FROM text_marks)`,
  );
  if (!next?.newest || next.newest < (next.run + 1) * MESSAGES) return;
  const first = next.run * MESSAGES;
  const texts = store.all<{ text: string }>(
    "SELECT text FROM texts WHERE message BETWEEN ? AND ?",
    first,
    first + MESSAGES - 1,
  );
  const bits = Buffer.alloc(texts.length > 0 ? BYTES : 0);
  for (const { text } of texts)
    eachMark(text, (mark) => {
      bits[mark >> 3] = (bits[mark >> 3] ?? 0) | (1 << (mark & 7));
    });
  store.run("INSERT INTO text_marks VALUES (?, ?)", next.run, bits);
}

/** All bytes with this bit, as the database writes them. */
const BYTES_WITH = Array.from({ length: 8 }, (_, bit) =>
  Array.from({ length: 256 }, (_, byte) => byte)
    .filter((byte) => byte & (1 << bit))
    .map((byte) => byte.toString(16).toUpperCase().padStart(2, "0"))
    .join(" "),
);

/** Over a message's id: whether its run may hold this text, which is in lower case. */
export function mayHoldText(id: string, text: string): Condition {
  const all = new Set<number>();
  eachMark(text, (mark) => all.add(mark));
  if (all.size === 0) return { sql: "1", values: [] };
  const marks = [...all].slice(0, MOST_GROUPS);
  const lacksOne = marks.map(() => "instr(?, hex(substr(marks, ?, 1))) = 0").join(" OR ");
  return {
    sql: `${id} >> 7 NOT IN (SELECT run FROM text_marks WHERE ${lacksOne})`,
    values: marks.flatMap((mark) => [BYTES_WITH[mark & 7] as string, (mark >> 3) + 1]),
  };
}
