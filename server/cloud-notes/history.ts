import type { CloudNoteSnapshot, CloudNoteVersion } from "common/cloud-notes";
import { difference } from "common/difference";
import type { Backend } from "../core/backend";
import type { Bulky } from "../core/bulky";
import { notFound } from "../core/http";
import { defineBulkyKind } from "../core/kinds";
import { type StoredCloudNote, snapshotOf, type VersionEntry } from "./records";

interface StoredVersion extends Bulky, CloudNoteSnapshot {
  created_at: string;
}
const VERSION = defineBulkyKind<StoredVersion>("cloud_note_version");

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** While somebody writes on, a version is kept this often. */
const PACE = 5 * MINUTE;
/** Taking out this many characters at once is more than mending a word. */
const NOTABLE_LOSS = 20;
/** Past each age, one version stays of each stretch of time. */
const THINNING = [
  { age: 90 * DAY, stretch: 30 * DAY },
  { age: 14 * DAY, stretch: 7 * DAY },
  { age: DAY, stretch: DAY },
  { age: HOUR, stretch: HOUR },
  { age: PACE, stretch: PACE },
];

/** Of versions that share a stretch the longest stays, since it is the one that holds what was taken out. */
function spareOnes(entries: VersionEntry[], now: number): Set<VersionEntry> {
  const longest = new Map<string, VersionEntry>();
  const spare = new Set<VersionEntry>();
  for (const entry of entries) {
    const step = THINNING.find(({ age }) => now - entry.kept_at > age);
    if (!step || entry.overwritten) continue;
    const key = `${step.age} ${Math.floor(entry.kept_at / step.stretch)}`;
    const rival = longest.get(key);
    const wins = !rival || entry.length >= rival.length;
    if (rival) spare.add(wins ? rival : entry);
    if (wins) longest.set(key, entry);
  }
  return spare;
}

/** The earlier states of cloud notes. A save reads none of them: the note itself lists what there is. */
export function createHistory({ data, clock }: Backend) {
  const versions = data.bulky(VERSION);

  return {
    /** Call it before a note's title or text changes. Gives the note's new `versions`. */
    keep(user: number, note: StoredCloudNote, nextContent: string, overwritten: boolean): VersionEntry[] {
      const entries = note.versions ?? [];
      const now = clock.now().getTime();
      const isDue =
        overwritten ||
        // The clock may have been set back since.
        Math.abs(now - (entries.at(-1)?.kept_at ?? 0)) >= PACE ||
        difference(note.content, nextContent).removed.length >= NOTABLE_LOSS;
      const isBlank = !note.content.trim() && (!overwritten || ["", "无标题"].includes(note.title));
      if (!isDue || isBlank) return entries;

      const { id } = versions.append(user, note.id, { ...snapshotOf(note), created_at: note.updated_at });
      const spare = spareOnes(entries, now);
      for (const entry of spare) versions.remove(user, entry.id);
      const kept = { id, kept_at: now, length: note.content.length, overwritten };
      return [...entries.filter((entry) => !spare.has(entry)), kept];
    },
    list: (user: number, note: number): CloudNoteVersion[] =>
      versions
        .page(user, note, { newestFirst: true })
        .map(({ id, created_at, notebook, title, content }) => ({
          id,
          created_at,
          notebook,
          title,
          content,
        })),
    find(user: number, note: number, id: number): CloudNoteSnapshot {
      const version = versions.get(user, id);
      if (version?.parent !== note) throw notFound("这个历史版本已不存在");
      return version;
    },
  };
}
