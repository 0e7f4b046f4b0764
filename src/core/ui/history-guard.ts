/*
 * While a layer is open on a phone, an entry of our own lies on top of the history: the back gesture takes
 * that entry away and closes the layer instead of leaving the page. The router knows nothing of it, so its
 * pushes and replacements pass through here as long as the entry may lie there.
 */

interface Entry {
  state: unknown;
  url: string;
}

const MARKER_KEY = "__brenlowMobileBack";
const MARKER = `phone-${Math.random().toString(36).slice(2)}`;

let enabled = false;
let armed = false;
/** The guard itself is going back, to take its entry away. */
let popping = false;
let closeTop = () => {};
/** The page's entry, which lies under the marker. */
let base: Entry = { state: null, url: "" };
/** That entry as the browser holds it: what the router has put in its place since waits for the way back. */
let below = "";
/** Where the router went while the guard was going back. */
let late: Entry | undefined;
let platform: Pick<History, "pushState" | "replaceState"> | undefined;
let settling: ReturnType<typeof setTimeout> | undefined;

const isObject = (state: unknown): state is Record<string, unknown> =>
  typeof state === "object" && state !== null;

function withoutMarker(state: unknown) {
  if (!isObject(state)) return state;
  const { [MARKER_KEY]: _marker, ...rest } = state;
  return rest;
}

const withMarker = (state: unknown) => ({ ...(isObject(state) ? state : {}), [MARKER_KEY]: MARKER });

const push = ({ state, url }: Entry) => platform?.pushState.call(history, state, "", url);
const replace = ({ state, url }: Entry) => platform?.replaceState.call(history, state, "", url);
const entryOf = (state: unknown, url?: string | URL | null): Entry => ({
  state: withoutMarker(state),
  url: url ? new URL(url, location.href).href : location.href,
});

function routerPush(state: unknown, _unused: string, url?: string | URL | null) {
  const entry = entryOf(state, url);
  if (armed) {
    armed = false;
    replace(entry);
    settleSoon();
  } else {
    push(entry);
    if (popping) late = entry;
  }
}

function routerReplace(state: unknown, _unused: string, url?: string | URL | null) {
  const entry = entryOf(state, url);
  if (armed || (popping && !late)) base = entry;
  else if (popping) late = entry;
  replace(armed ? { ...entry, state: withMarker(entry.state) } : entry);
}

const here = () => JSON.stringify([history.state, location.href]);

function onPop(event: PopStateEvent) {
  if (!armed && !popping) return;
  const pressed = !popping;
  armed = false;
  popping = false;
  settleSoon();
  // An address typed or set while a layer is open, or a step past the page's own entry: those are the router's.
  if (pressed && (event.state === null || (below && below !== here()))) return;
  event.stopImmediatePropagation();
  replace(base);
  if (late) push(late);
  late = undefined;
  if (pressed) closeTop();
}

// Events on the window itself reach listeners in the order of their registration, capturing or not. This one
// stands there before the router's, as long as this module is loaded before the router is mounted.
globalThis.window?.addEventListener("popstate", onPop, true);

function install() {
  if (platform) return;
  platform = { pushState: history.pushState, replaceState: history.replaceState };
  history.pushState = routerPush;
  history.replaceState = routerReplace;
}

function uninstall() {
  // Whoever has taken their place since still calls them.
  if (!platform || history.pushState !== routerPush || history.replaceState !== routerReplace) return;
  Object.assign(history, platform);
  platform = undefined;
}

function arm() {
  if (armed || popping) return;
  const { state } = history;
  base = { state: withoutMarker(state ?? {}), url: location.href };
  // A page reached by a typed address has no state, and the way back to it would look like another typed address.
  if (state === null) replace(base);
  // Going forward can lead back onto a marker that was taken away before.
  const isOnMarker = isObject(state) && state[MARKER_KEY] === MARKER;
  below = isOnMarker ? "" : here();
  if (!isOnMarker) push({ ...base, state: withMarker(state) });
  armed = true;
}

function settle() {
  if (popping) return;
  if (enabled) arm();
  else if (armed) takeEntryAway();
  else uninstall();
}

function takeEntryAway() {
  armed = false;
  popping = true;
  history.back();
}

// A reload closes every layer but leaves its entry, on which the next back gesture would be spent.
if (isObject(globalThis.history?.state) && MARKER_KEY in history.state) {
  base = entryOf(history.state);
  install();
  takeEntryAway();
}

/** Waits until everything that the current event set off has run: often one layer gives way to the next. */
function settleSoon() {
  clearTimeout(settling);
  settling = setTimeout(settle);
}

/** Says whether a phone layer is open, and how the back gesture closes the topmost one. */
export function guardHistory(wanted: boolean, close: () => void) {
  closeTop = close;
  if (wanted === enabled) return;
  enabled = wanted;
  if (!enabled) return settleSoon();
  install();
  arm();
}
