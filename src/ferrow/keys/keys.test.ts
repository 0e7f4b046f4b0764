/*
 * Checks against a stubbed browser which physical position a shortcut is bound to under different
 * layouts, and which actions a series of key presses and releases yields. A test awaits plugIn
 * first, since that stubs the navigator and then initialises the shared keyboardLayoutMapper
 * again. Each series runs through a fresh matcher but against the real shortcutTable, so a changed
 * row there can change the expected actions.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createKeyMatcher } from "./createKeyMatcher";
import { keyboardLayoutMapper } from "./KeyboardLayoutMapper";
import { formatShortcutKeys, toHotkeyString } from "./key-names";
import { keyNameToCode } from "./keyboard-layouts";
import { shortcutTable } from "./shortcutTable";

/** `topRows` is what the keys of "qwertyaz" type; without it the browser offers no map. */
async function plugIn(topRows?: string, language = "en-US", userAgent = "Linux") {
  // Pairs each position, named by its US key, with what it types: with "azertyqw" the position of
  // "q" types "a". Without topRows the values are undefined, but then no keyboard object offers
  // the map.
  const map = new Map([..."qwertyaz"].map((key, index) => [keyNameToCode(key), topRows?.[index]]));
  const keyboard = topRows && { getLayoutMap: async () => map };
  vi.stubGlobal("navigator", { language, languages: [language], userAgent, keyboard });
  vi.stubGlobal("document", { documentElement: { lang: "zh-CN" } });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await keyboardLayoutMapper.init();
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each([
  // Where "r", "a", "z", "d" and "1" are heard.
  ["QWERTY", "qwertyaz", "en-US", "razd1"],
  ["Dvorak", "',.pyfa;", "en-US", "oa/h1"],
  ["nearly Dvorak", "',.ptfa;", "en-US", "razd1"],
  ["Colemak", "qwfpgjaz", "en-US", "sazg1"],
  ["AZERTY", "azertyqw", "en-US", "rqwd1"],
  ["QWERTZ", "qwertzay", "en-US", "rayd1"],
  ["QWERTY in a German browser", "qwertyaz", "de-DE", "razd1"],
  ["Dvorak by its language", undefined, "en-DV", "oa/h1"],
  ["a French browser without a map", undefined, "fr-FR", "razd1"],
])("%s binds the positions that type the keys", async (_, topRows, language, positions) => {
  await plugIn(topRows, language);
  // Each key is mapped by itself and the answers are joined: on AZERTY "a" is typed at "q" and "z"
  // at "w", so "razd1" becomes "rqwd1".
  expect([..."razd1"].map((key) => toHotkeyString([key])).join("")).toBe(positions);
});

test("modifiers and key caps follow the system and the layout", async () => {
  await plugIn("azertyqw");
  expect(toHotkeyString(["mod", "shift", "f"])).toBe("control+shift+f");
  expect(formatShortcutKeys(["mod", "shift", "f", "a", "Enter"])).toEqual(["Ctrl", "⇧", "F", "Q", "Enter"]);
  await plugIn("qwertyaz", "en-US", "Macintosh");
  expect(toHotkeyString(["mod", "k"])).toBe("meta+k");
  expect(formatShortcutKeys(["mod", "alt", "backspace"])).toEqual(["⌘", "⌥", "⌫"]);
});

/** "d" presses a key or repeats it, "d^" lets it go. */
function actionsOf(steps: string) {
  const matcher = createKeyMatcher();
  const down = new Set<string>();
  return steps.split(" ").flatMap((step) => {
    const key = step.replace("^", "");
    // Read before the set changes, else a first press would already count as a repeat.
    const repeat = down.has(key);
    down[step === key ? "add" : "delete"](key);
    const modifiers = {
      shiftKey: down.has("Shift"),
      ctrlKey: down.has("Control"),
      metaKey: down.has("Meta"),
      altKey: false,
    };
    const event = { key, code: key === "?" ? "Slash" : keyNameToCode(key), repeat, ...modifiers };
    // Nothing narrows the table to a scope, so "r" yields both reply and markAsRead, in the order
    // of the rows.
    if (step === key) return matcher.press(event, shortcutTable).map(({ action }) => action);
    matcher.release(event);
    return [];
  });
}

// Holding a key must not act again: in "g g g d g^ d d" the last two "d" steps are repeats and add
// nothing. In "g g^ d d^ d" the first "d" still follows the "g" and yields nothing, while the
// second, pressed afresh, deletes.
test.each([
  ["d", ["bulkDelete"]],
  ["g d", ["goToDrafts"]],
  ["g g g d g^ d d", ["goToDrafts"]],
  ["g g^ d d", []],
  ["g g^ d d^ d", ["bulkDelete"]],
  ["g i i^ g^ d", ["inbox", "bulkDelete"]],
  ["d g", ["bulkDelete"]],
  ["g e", []],
  ["j e", ["archiveEmail"]],
  ["r", ["reply", "markAsRead"]],
  ["Control a", ["selectAll"]],
  ["Shift d", []],
  ["Shift ?", ["helpWithShortcuts"]],
  ["Meta g Meta^ e", ["archiveEmail"]],
])("the keys %j mean %j", async (steps, actions) => {
  await plugIn("qwertyaz");
  expect(actionsOf(steps)).toEqual(actions);
});
