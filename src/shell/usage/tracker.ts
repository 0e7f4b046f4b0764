import { newId } from "common/new-id";
import { SETTINGS_CHANGED, type UsageEvent, type UsageSettings } from "common/usage";
import { authorizedFetch, request } from "@/core/api";
import { localStore, onOtherTabWrite } from "@/core/storage";

const HEARTBEAT_MS = 15_000;
const SEND_EVERY_MS = 5000;
const SETTINGS_EVERY_MS = 60_000;
/** On return to the page, settings of this age are read again. */
const SETTINGS_AGE_MS = 30_000;
/** So long after the last input the user counts as using the page. */
const IDLE_AFTER_MS = 60_000;
const LONGEST_STRETCH_S = 15;
/** A longer gap is a sleeping device, not use. */
const LONGEST_GAP_MS = 16_000;
const QUEUE_LIMIT = 100;
const BATCH_SIZE = 50;
const SEND_TIMEOUT_MS = 8000;

/** Its changes tell the other tabs to read the settings again. */
const REVISION_KEY = "brenlow:usage-settings-revision";

const INTERACTIONS = ["pointerdown", "pointermove", "keydown", "touchstart", "touchmove", "wheel"];
/** A group that takes the focus is a row that is pressed like a button and holds buttons of its own. */
const CONTROLS =
  'button, a[href], [role="button"], [role="group"][tabindex="0"], input[type="button"], input[type="submit"], summary';

type KnownSettings = Partial<Pick<UsageSettings, "enabled" | "generation">>;

interface UsageTrackerOptions {
  userId: number;
  token: string | null;
  initialModule: string | undefined;
}

const isUsed = () => document.visibilityState === "visible" && document.hasFocus();

function pressesControl({ target }: Event): boolean {
  const control = target instanceof Element ? target.closest(CONTROLS) : null;
  return control !== null && !control.matches('[disabled], [aria-disabled="true"]');
}

/** Records the use of the client for one session, as long as the server says that the user wants it. */
export function createUsageTracker({ userId, token, initialModule }: UsageTrackerOptions) {
  const ending = new AbortController();
  const authorization: Record<string, string> = token ? { Authorization: `Bearer ${token}` } : {};
  let module = initialModule;
  let viewPending = module !== undefined;
  let enabled = false;
  let generation: number | undefined;
  /** Raised by every reset: what was asked before it is out of date. */
  let epoch = 0;
  let queue: { event: UsageEvent; failedOnce: boolean }[] = [];
  let batchRequest: AbortController | undefined;
  let active = isUsed();
  let lastTick = Date.now();
  let lastInteraction = Date.now();
  let lastSettingsFetch = 0;
  const followed = new WeakSet<Document>();

  function reset() {
    enabled = false;
    generation = undefined;
    queue = [];
    lastTick = Date.now();
    epoch += 1;
  }

  function record(action: UsageEvent["action"], seconds?: number) {
    if (!enabled || !module) return;
    const event = { id: newId(), module, action, occurred_at: new Date().toISOString() };
    queue.push({ event: seconds ? { ...event, duration_seconds: seconds } : event, failedOnce: false });
    queue = queue.slice(-QUEUE_LIMIT);
  }

  function recordView() {
    if (!viewPending || !enabled || !isUsed()) return;
    record("view");
    viewPending = false;
  }

  /** Counts the time since the last call, if the page was used in it. */
  function accrue() {
    const now = Date.now();
    const gap = now - lastTick;
    if (active && gap > 0 && gap <= LONGEST_GAP_MS) {
      const usedUntil = Math.min(now, lastInteraction + IDLE_AFTER_MS);
      const seconds = Math.min(Math.floor((usedUntil - lastTick) / 1000), LONGEST_STRETCH_S);
      if (seconds > 0) record("active", seconds);
    }
    lastTick = now;
  }

  /**
   * What is done in a frame of ours, such as the mail client, is heard in that frame alone. Its time counts, its
   * presses don't: so the user was told.
   */
  function followFrames() {
    for (const { contentDocument, contentWindow } of document.querySelectorAll("iframe")) {
      // None for a frame of another origin; a new one after each load.
      if (!contentDocument || followed.has(contentDocument)) continue;
      followed.add(contentDocument);
      listenIn(contentWindow as Window);
    }
  }

  function beat() {
    followFrames();
    accrue();
    active = isUsed();
    recordView();
  }

  function interact() {
    if (Date.now() - lastInteraction >= IDLE_AFTER_MS) accrue();
    lastInteraction = Date.now();
  }

  function adopt(settings: KnownSettings) {
    const isOn = settings.enabled === true && Number.isInteger(settings.generation);
    if (settings.generation !== generation || isOn !== enabled) {
      reset();
      generation = settings.generation;
      enabled = isOn;
      active = isUsed();
    }
    recordView();
  }

  async function fetchSettings() {
    const asked = epoch;
    lastSettingsFetch = Date.now();
    try {
      const settings = await request<KnownSettings>("/usage/settings", {
        cache: "no-store",
        signal: ending.signal,
        headers: authorization,
      });
      if (asked === epoch) adopt(settings);
    } catch {
      if (asked === epoch) reset();
    }
  }

  async function post(events: UsageEvent[]): Promise<KnownSettings | undefined> {
    const cancellation = new AbortController();
    batchRequest = cancellation;
    const timer = setTimeout(() => cancellation.abort(), SEND_TIMEOUT_MS);
    try {
      const response = await authorizedFetch("/usage/events", {
        method: "POST",
        headers: { "Content-Type": "application/json", ...authorization },
        body: JSON.stringify({ user_id: userId, generation, events }),
        // Lets the last batch finish while the page closes.
        keepalive: true,
        signal: cancellation.signal,
      });
      if (!response.ok) throw new Error(`HTTP ${response.status}`);
      return (await response.json()).settings;
    } finally {
      clearTimeout(timer);
      batchRequest = undefined;
    }
  }

  async function sendBatch() {
    if (!enabled || batchRequest || queue.length === 0) return;
    const asked = epoch;
    const batch = queue.splice(0, BATCH_SIZE);
    try {
      const settings = await post(batch.map(({ event }) => event));
      if (asked === epoch && Number.isInteger(settings?.generation)) adopt(settings as KnownSettings);
    } catch {
      if (asked !== epoch) return;
      const again = batch.filter(({ failedOnce }) => !failedOnce);
      queue = [...again.map(({ event }) => ({ event, failedOnce: true })), ...queue].slice(-QUEUE_LIMIT);
    }
  }

  function onAttention() {
    // The focus may have gone into a frame that has just loaded.
    followFrames();
    accrue();
    active = isUsed();
    if (!active) return sendBatch();
    interact();
    if (Date.now() - lastSettingsFetch >= SETTINGS_AGE_MS) fetchSettings();
    else recordView();
  }

  function startOver() {
    reset();
    fetchSettings();
  }

  const { signal } = ending;
  function listenIn(view: Window) {
    for (const type of INTERACTIONS) view.addEventListener(type, interact, { passive: true, signal });
  }
  listenIn(window);
  document.addEventListener(
    "click",
    (event) => {
      interact();
      if (isUsed() && pressesControl(event)) record("click");
    },
    { capture: true, signal },
  );
  document.addEventListener("visibilitychange", onAttention, { signal });
  window.addEventListener("focus", onAttention, { signal });
  window.addEventListener("blur", onAttention, { signal });
  window.addEventListener(
    SETTINGS_CHANGED,
    () => {
      startOver();
      localStore.write(REVISION_KEY, `${Date.now()}:${newId()}`);
    },
    { signal },
  );
  const stopFollowing = onOtherTabWrite(({ key }) => key === REVISION_KEY && startOver());
  signal.addEventListener("abort", stopFollowing);
  const timers = [
    setInterval(beat, HEARTBEAT_MS),
    setInterval(sendBatch, SEND_EVERY_MS),
    setInterval(fetchSettings, SETTINGS_EVERY_MS),
  ];
  fetchSettings();

  return {
    setModule(next: string | undefined) {
      if (next === module || signal.aborted) return;
      beat();
      module = next;
      viewPending = next !== undefined;
      lastTick = Date.now();
      interact();
      recordView();
    },
    stop() {
      reset();
      ending.abort();
      batchRequest?.abort();
      for (const timer of timers) clearInterval(timer);
    },
  };
}

export type UsageTracking = ReturnType<typeof createUsageTracker>;
