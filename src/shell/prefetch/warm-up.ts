import { NAV_MODULES } from "@/core/navigation";
import { fetchPageAt } from "../pages";
import { preloadModuleChunk, warmModuleData } from "./modules";

const WARMED = ["todos", "notes", "cloud-notes", "habits", "knowledge", "reading"];
const PAUSE_MS = 700;

const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE_MS));

/** Calls back when the browser has nothing else to do. The returned function gives that up. */
function whenIdle(callback: () => void): () => void {
  if (typeof requestIdleCallback !== "function") {
    const timer = setTimeout(callback, 1500);
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(callback, { timeout: 3000 });
  return () => cancelIdleCallback(request);
}

/** One after the other, so that a page that the user opens meanwhile never waits for a queue. */
async function fetchAhead(isOver: () => boolean) {
  await fetchPageAt(location.hash.slice(1));
  // A browser that waits for the page's data is idle too, but its network is not.
  await pause();
  for (const { key } of NAV_MODULES) {
    if (isOver()) return;
    await preloadModuleChunk(key);
  }
  for (const key of WARMED) {
    if (isOver()) return;
    await Promise.all([warmModuleData(key), pause()]);
  }
}

/** Fetches every module's page and the first data of some. The returned function cancels what has not begun. */
export function startWarmUp(): () => void {
  let over = false;
  const giveUp = whenIdle(() => fetchAhead(() => over));
  return () => {
    over = true;
    giveUp();
  };
}
