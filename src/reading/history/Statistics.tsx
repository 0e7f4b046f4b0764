/*
 * Turns the official statistics of one period into figures, a bar chart and lists of text. The
 * data is loosely shaped, so each field goes through the helpers of the official rules, which give
 * an empty value or a "no data" text instead of throwing. Lists are first mapped to plain lines,
 * where false means "leave this out", and a shared list component draws them.
 */
import type { ReadingStatsMode } from "common/reading";
import { Panel } from "../pieces";
import {
  distributionBars,
  formatReadingDuration,
  listOf,
  type Official,
  objectOf,
  preferredHours,
  textOf,
} from "../rules/official";

/**
 * The text of a line is also its key, so the Set drops repeats that would otherwise clash as keys.
 * False and empty lines render nothing.
 */
const Lines = ({ lines }: { lines: (string | false)[] }) => (
  <ul className="flex flex-col gap-1.5 text-sm">
    {[...new Set(lines)].map((line) => line && <li key={line}>{line}</li>)}
  </ul>
);

export function Statistics({ data, mode }: { data: Official; mode: ReadingStatsMode }) {
  // The property names are the labels on the page, and their order is the order shown. Zero
  // reading days give the text "0", which is truthy, so they read "0 天"; a missing field gives ""
  // and reads as no data.
  const figures = {
    阅读与收听总时长: formatReadingDuration(data.totalReadTime),
    有效阅读天数: textOf(data.readDays) ? `${data.readDays} 天` : "暂无数据",
    日均时长: formatReadingDuration(data.dayAverageReadTime),
  };
  // An entry may be a book or an album, so the book's title is tried first and then the album's
  // name. With 3900 seconds the line ends in "1小时5分".
  const longest = listOf(data.readLongest).map(({ book, albumInfo, readTime }) => {
    const name = textOf(objectOf(book).title) || textOf(objectOf(albumInfo).name) || "内容";
    return `${name} · ${formatReadingDuration(readTime)}`;
  });
  // A category whose time is missing or zero becomes false, and Lines skips it.
  const categories = listOf(data.preferCategory).map(
    ({ categoryTitle, readingTime }) =>
      Number(readingTime) > 0 && `${textOf(categoryTitle)} · ${formatReadingDuration(readingTime)}`,
  );
  // The "in" checks tell an absent field, which gets no line, from one that is present without a
  // number, which gets a line saying there is no data.
  const more = [
    ...listOf(data.readStat).map(({ stat, counts }) => `${textOf(stat)}：${textOf(counts)}`),
    ...listOf(data.preferAuthor).map(({ name, readTime }) => `${textOf(name)} · ${textOf(readTime)}`),
    "wrReadTime" in data && `文字阅读：${formatReadingDuration(data.wrReadTime)}`,
    "wrListenTime" in data && `收听：${formatReadingDuration(data.wrListenTime)}`,
    Array.isArray(data.preferTime) && `阅读时段：${preferredHours(data.preferTime)}`,
  ];
  const rank = textOf(objectOf(data.rank).text);

  return (
    <>
      <dl className="grid grid-cols-[repeat(3,auto)] divide-x divide-line rounded-lg border border-line py-3">
        {Object.entries(figures).map(([name, figure]) => (
          <div key={name} className="px-4 max-md:px-3">
            <dt className="text-faint text-xs">{name}</dt>
            <dd className="mt-1 font-semibold text-2xl tabular-nums max-md:text-lg">{figure}</dd>
          </div>
        ))}
      </dl>
      <Distribution bars={distributionBars(data, mode)} />
      <div className="grid @xl:grid-cols-2 gap-4">
        <Panel title="读得最多">
          <Lines lines={longest} />
          {longest.length === 0 && <p className="text-muted text-sm">暂无数据</p>}
        </Panel>
        <Panel title="阅读偏好">
          <p className="mb-1.5 text-muted text-sm">{textOf(data.preferCategoryWord) || "暂无偏好摘要"}</p>
          <Lines lines={categories} />
          {rank && <p className="mt-2 text-faint text-xs">{rank}</p>}
        </Panel>
      </div>
      <details className="text-sm">
        <summary className="py-1.5 text-muted hover:text-ink max-md:py-3">更多阅读信息</summary>
        <Lines lines={more} />
      </details>
    </>
  );
}

/**
 * The bars arrive sorted and scaled. React reads a numeric height as pixels, and the tallest bar
 * gets 100: beside one of 3600 seconds, a bar of 1800 seconds is 50 pixels high. An empty period
 * keeps 2 pixels, so it can still be seen.
 */
const Distribution = ({ bars }: { bars: ReturnType<typeof distributionBars> }) => (
  <Panel title="阅读与收听分布">
    <p className="text-faint text-xs">时长单位：分钟；按官方返回的实际粒度显示。</p>
    {bars.length === 0 ? (
      <p className="mt-4 text-muted text-sm">这个周期没有可用的分布明细。</p>
    ) : (
      <ul
        aria-label="各周期阅读与收听分钟数"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a month is wider than a phone, and keys must scroll it too
        tabIndex={0}
        className="mt-4 flex items-end overflow-x-auto pb-1"
      >
        {bars.map(({ start, label, minutes, duration, height }) => (
          <li
            key={start}
            title={`${label}：${duration}`}
            className="flex min-w-8 flex-1 flex-col items-center gap-1 text-[11px] text-faint tabular-nums leading-4"
          >
            <span className="text-muted">{minutes}</span>
            <span style={{ height }} className="w-3/5 max-w-10 rounded-t-sm bg-accent/75" />
            <span>{label}</span>
          </li>
        ))}
      </ul>
    )}
  </Panel>
);
