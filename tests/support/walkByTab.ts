import type { Page } from "@playwright/test";

/** Runs in the page: notes where the focus has been, and how it looked there. */
function watchFocus(within: string) {
  const CONTROLS =
    "button, a[href], input, select, textarea, summary, [role=button], [role=tab], [role=switch]";
  const MOVED_BY_ARROWS = "[role=tablist], [role=radiogroup], [role=listbox], [role=menu], [role=grid]";
  const TEXT_ENTRY =
    "textarea, [contenteditable=true], input:not([type=checkbox], [type=radio], [type=range])";
  const area = document.querySelector<HTMLElement>(within) ?? document.body;
  const describe = (element: Element) => element.outerHTML.slice(0, 200);

  // A ring may be drawn by the control, by a piece of it, or by the box around it.
  function lookOf(element: Element) {
    const parent = element.parentElement;
    return [element, ...element.children, parent, parent?.parentElement]
      .flatMap((part) => (part ? [getComputedStyle(part), getComputedStyle(part, "::after")] : []))
      .map(({ outlineStyle, outline, boxShadow, borderColor, backgroundColor, stroke }) =>
        [outlineStyle === "none" || outline, boxShadow, borderColor, backgroundColor, stroke].join(),
      )
      .join();
  }

  const looks = new Map<Element, string>();
  const isOffered = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true }) &&
    // A control is taken out of the order on purpose where a neighbour does the same.
    !element.matches(":disabled, [tabindex='-1'], [type=radio]:not(:checked)") &&
    !element.closest(`[inert], [aria-hidden=true], ${MOVED_BY_ARROWS}`);
  const offered = [...area.querySelectorAll(CONTROLS)].filter(isOffered);
  const start = document.createElement("span");
  start.tabIndex = -1;
  start.style.position = "fixed";
  area.prepend(start);
  start.focus();
  let last: Element = start;

  return {
    step() {
      const now = document.activeElement;
      if (now === last) return now.matches("iframe, [type=date], [type=time]") ? "moved" : "stayed";
      if (!now || now === document.body || !area.contains(now) || looks.has(now)) return "ended";
      looks.set(now, lookOf(now));
      last = now;
      return "moved";
    },
    faults() {
      start.focus();
      start.remove();
      const unmarked = [...looks]
        .filter(
          ([stop, look]) =>
            stop.isConnected && !stop.matches(`iframe, ${TEXT_ENTRY}`) && look === lookOf(stop),
        )
        .map(([stop]) => `shows no focus: ${describe(stop)}`);
      const missed = offered
        .filter((control) => control.isConnected && isOffered(control) && !looks.has(control))
        .map((control) => `Tab never comes to: ${describe(control)}`);
      return missed.length > 0 ? [...unmarked, `Tab ended at: ${describe(last)}`, ...missed] : unmarked;
    },
    describeLast: () => describe(last),
  };
}

const MOST_STOPS = 500;

/** Presses Tab through a part of the page, and says what a person without a mouse would stumble over. */
export async function walkByTab(page: Page, within: string) {
  const watch = await page.evaluateHandle(watchFocus, within);
  async function press(...keys: string[]) {
    for (const key of keys) await page.keyboard.press(key);
    return watch.evaluate(({ step }) => step());
  }
  for (let stops = 0; stops < MOST_STOPS; stops++) {
    let step = await press("Tab");
    // An editor may keep Tab for indenting, if Escape lets go of it.
    if (step === "stayed") step = await press("Escape", "Tab");
    if (step === "stayed") break;
    if (step === "ended") return watch.evaluate(({ faults }) => faults());
  }
  return [`the focus is trapped at: ${await watch.evaluate(({ describeLast }) => describeLast())}`];
}
