/*
 * Checks how key events become stored combinations, how these are shown and whether they type
 * text, and how stored shortcuts are laid over the defaults.
 */
import { expect, it } from "vitest";
import { formatKeyCombo, keyComboFromEvent, readShortcuts, typesText } from "./shortcuts";

/**
 * Spread first, so that a row names only the modifiers it holds down.
 */
const NONE = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };

// Each row has the event, its combination, the text shown and whether it types. "mod++" makes sure
// that the plus key is not lost when the combination is split at its plus signs.
it.each([
  [{ key: "k", metaKey: true }, "mod+k", "Ctrl/Cmd + K", false],
  [
    { key: "K", ctrlKey: true, shiftKey: true, altKey: true },
    "mod+alt+shift+k",
    "Ctrl/Cmd + alt + shift + K",
    false,
  ],
  [{ key: " " }, "space", "Space", true],
  [{ key: "+", ctrlKey: true }, "mod++", "Ctrl/Cmd + +", false],
  [{ key: "F5" }, "f5", "f5", false],
  [{ key: "N", shiftKey: true }, "shift+n", "shift + N", true],
  [{ key: "Shift", shiftKey: true }, "shift", "shift", true],
])("%o is %s", (keys, combo, shown, types) => {
  expect(keyComboFromEvent({ ...NONE, ...keys })).toBe(combo);
  expect(formatKeyCombo(combo)).toBe(shown);
  expect(typesText(combo)).toBe(types);
});

it("keeps the defaults for what is not stored or cannot be read", () => {
  // 7 is no string and "other" is no action, so both are dropped; "keine" is not JSON and yields
  // the plain defaults.
  expect(readShortcuts('{"newTask":"t","copyTask":7,"other":"x"}')).toEqual({
    ...readShortcuts("keine"),
    newTask: "t",
  });
});
