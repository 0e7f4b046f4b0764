/** How long it takes from asking for a thread until its body is on screen. One opening is measured at a time. */
import { analytics } from "../../core/analytics";

type Source = "click" | "keyboard" | "url";

/**
 * Times are performance.now() milliseconds. dataAt and contentCacheHit stay null until reported,
 * and the first report wins.
 */
interface ThreadOpenTiming {
  threadId: string;
  source: Source;
  start: number;
  dataAt: number | null;
  contentCacheHit: boolean | null;
}

interface ThreadOpenPerfEntry extends Omit<ThreadOpenTiming, "start" | "dataAt"> {
  total: number;
  data: number | null;
  render: number | null;
}

declare global {
  var __threadOpenPerf: ThreadOpenPerfEntry[] | undefined;
}

const LONGEST_MS = 30_000;
const KEPT_ENTRIES = 200;
const SAMPLE_RATE = 0.1;

/**
 * A single slot: starting another thread replaces what was running, so an opening that the user
 * left is dropped unreported.
 */
let running: ThreadOpenTiming | undefined;

const runningFor = (threadId: string) => (running?.threadId === threadId ? running : undefined);

export function markThreadOpenStart(threadId: string | null | undefined, source: Source) {
  if (!threadId) return;
  const start = performance.now();
  const same = runningFor(threadId);
  // Asking again for the same thread within 30 seconds keeps the first start and its source.
  if (same && start - same.start < LONGEST_MS) return;
  running = { threadId, source, start, dataAt: null, contentCacheHit: null };
  performance.mark("thread-open:start", { detail: { threadId, source } });
}

export function markThreadOpenFromUrl(threadId: string) {
  // A click or key press that changed the address has already begun the measurement; the address
  // counts only where none runs for this thread.
  if (!runningFor(threadId)) markThreadOpenStart(threadId, "url");
}

export function markThreadOpenData(threadId: string) {
  const timing = runningFor(threadId);
  if (!timing || timing.dataAt !== null) return;
  timing.dataAt = performance.now();
  performance.mark("thread-open:data", { detail: { threadId } });
}

export function markThreadOpenCacheHit(threadId: string, hit: boolean) {
  const timing = runningFor(threadId);
  if (timing) timing.contentCacheHit ??= hit;
}

export function markThreadOpenPainted(threadId: string) {
  const timing = runningFor(threadId);
  if (!timing) return;
  // The first callback runs before its frame is painted, so a second frame is awaited to let the
  // body reach the screen.
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      // Several calls may be waiting here at once. The first clears the slot, so the others, or
      // one overtaken by another opening, report nothing.
      if (running !== timing) return;
      running = undefined;
      reportThreadOpenPerf(timing);
    }),
  );
}

function reportThreadOpenPerf({ start, dataAt, ...opening }: ThreadOpenTiming) {
  const end = performance.now();
  if (end - start > LONGEST_MS) return;
  // With start 1000, dataAt 1200 and end 1260 this gives total 260, data 200 and render 60.
  // Without dataAt both parts are null, and only the total counts.
  const entry = {
    ...opening,
    total: end - start,
    data: dataAt === null ? null : dataAt - start,
    render: dataAt === null ? null : end - dataAt,
  };
  performance.mark("thread-open:painted", { detail: { threadId: opening.threadId } });
  performance.measure("thread-open", { start, end, detail: entry });
  if (dataAt !== null) {
    performance.measure("thread-open:fetch", { start, end: dataAt });
    performance.measure("thread-open:render", { start: dataAt, end });
  }
  // Only the newest 200 entries are kept.
  globalThis.__threadOpenPerf = [...(globalThis.__threadOpenPerf ?? []), entry].slice(-KEPT_ENTRIES);
  if (Math.random() < SAMPLE_RATE) analytics.capture("thread_open_perf", entry);
}
