/*
 * Shows the statistics that the store holds: four counters, the heatmap and the tags used most.
 * Nothing is fetched here; each part reads its share of the same stats object, and pressing a tag
 * hands its name back to the store as the filter.
 */
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { Heatmap } from "./Heatmap";

/**
 * Each key is a field of stats. The const assertion keeps the keys literal, so that stats[key] is
 * checked by type.
 */
const COUNTERS = [
  ["total", "总随手记"],
  ["monthCount", "本月"],
  ["streak", "连续"],
  ["tagCount", "标签"],
] as const;

export default function NoteStatsPanel() {
  const stats = useNotes((state) => state.stats);
  return (
    <>
      <dl className="grid grid-cols-4 divide-x divide-line border-line border-y py-5">
        {COUNTERS.map(([key, label]) => (
          <div key={key} className="flex flex-col-reverse items-center">
            <dt className="text-muted text-sm">{label}</dt>
            <dd className="font-semibold text-[28px] tabular-nums leading-9">{stats[key]}</dd>
          </div>
        ))}
      </dl>
      <div className="mt-7 grid gap-x-12 gap-y-8 md:grid-cols-[minmax(0,336px)_1fr]">
        <Heatmap />
        <TopTags />
      </div>
    </>
  );
}

function TopTags() {
  const store = useNotesStore();
  const tags = useNotes((state) => state.stats.topTags);
  // The largest count is the full width of a bar: with counts of 8 and 2 the second bar gets a
  // quarter of the row less 40px. Without tags this is -Infinity, but then no row is drawn that
  // would divide by it.
  const most = Math.max(...tags.map(({ count }) => count));
  return (
    <section aria-labelledby="top-tags">
      <h2 id="top-tags" className="font-medium text-sm">
        常用标签
      </h2>
      <div className="mt-2">
        {tags.map(({ name, count }) => (
          <button
            key={name}
            type="button"
            onClick={() => store.selectTagFilter(name)}
            className="relative flex h-7 w-full items-center justify-between gap-3 rounded-md px-2 text-left text-sm transition-colors hover:text-accent max-md:h-11"
          >
            <span
              aria-hidden
              style={{ width: `calc((100% - 40px) * ${count / most})` }}
              className="absolute inset-y-0.5 left-0 rounded-sm bg-accent-soft"
            />
            <span className="relative truncate">#{name}</span>
            <span className="relative text-muted text-xs tabular-nums">{count}</span>
          </button>
        ))}
        {tags.length === 0 && <p className="py-1 text-muted text-sm">在记录里输入 #标签，就会统计在这里。</p>}
      </div>
    </section>
  );
}
