import type { QuickNote, QuickNoteVersion } from "common/notes";
import { format, subHours } from "date-fns";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound } from "../core/http";

interface StoredVersion extends Stored, Omit<QuickNoteVersion, "id"> {
  note_id: number;
  tags: string[];
}

/**
 * The editor saves at every pause. Past each age only the last state of a stretch of time stays; the number tells how
 * much of the local time its versions share: ten minutes, an hour, a day. Until the last age a version also stays
 * when it holds words that the next one lacks, such as the text that lost a conflict.
 */
const THINNING = [
  { hours: 1, shared: "yyyy-MM-dd HH:m".length },
  { hours: 24, shared: "yyyy-MM-dd HH".length },
  { hours: 30 * 24, shared: "yyyy-MM-dd".length },
];

/** Whether the later text only adds to the earlier one, anywhere in it. */
function growsInto(earlier: string, later: string) {
  let found = 0;
  for (let at = 0; at < later.length; at++) if (later[at] === earlier[found]) found++;
  return found === earlier.length;
}

/** The earlier texts of quick notes. */
export function createNoteHistory({ data, clock }: Backend) {
  const versions = data.collection<StoredVersion>("quick_note_version");

  const newestFirst = (user: number, note: number) =>
    versions
      .list(user)
      .filter(({ note_id }) => note_id === note)
      .reverse();

  function thinOut(user: number, note: number) {
    const steps = THINNING.map(({ hours, shared }) => ({
      before: format(subHours(clock.now(), hours), "yyyy-MM-dd HH:mm:ss"),
      shared,
    }));
    let next: StoredVersion | undefined;
    for (const version of newestFirst(user, note)) {
      const step = steps.findLast(({ before }) => version.created_at < before);
      const isSpare =
        step &&
        next?.created_at.startsWith(version.created_at.slice(0, step.shared)) &&
        (step === steps.at(-1) || growsInto(version.content, next.content));
      if (isSpare) versions.remove(user, version.id);
      else next = version;
    }
  }

  return {
    /** Keeps a note as it is now, before its text changes. */
    keep(
      user: number,
      { id, content, tags, updated_at }: Pick<QuickNote, "id" | "content" | "tags" | "updated_at">,
    ) {
      versions.insert(user, { note_id: id, content, tags, created_at: updated_at });
      thinOut(user, id);
    },
    list: (user: number, note: number): QuickNoteVersion[] =>
      newestFirst(user, note).map(({ id, created_at, content }) => ({ id, created_at, content })),
    find(user: number, note: number, id: number): StoredVersion {
      const version = versions.get(user, id);
      if (version?.note_id !== note) throw notFound("这个历史版本已不存在");
      return version;
    },
  };
}
