export type LayoutName = "qwerty" | "dvorak" | "colemak" | "azerty" | "qwertz";

const SIGNS: Record<string, string> = {
  ";": "Semicolon",
  "'": "Quote",
  ",": "Comma",
  ".": "Period",
  "/": "Slash",
  "-": "Minus",
  "=": "Equal",
  "[": "BracketLeft",
  "]": "BracketRight",
  "\\": "Backslash",
};

/** The position of a character on a US keyboard: "q" gives "KeyQ". Any other name stays. */
export function keyNameToCode(name: string) {
  if (/^[a-z]$/i.test(name)) return `Key${name.toUpperCase()}`;
  return /^\d$/.test(name) ? `Digit${name}` : (SIGNS[name] ?? name);
}

/** What a US keyboard has at a position: "KeyQ" gives "q", "ArrowUp" gives "arrowup". */
export const codeToKeyName = (code: string) =>
  Object.keys(SIGNS).find((sign) => SIGNS[sign] === code) ??
  code.replace(/^(Key|Digit|Numpad)/, "").toLowerCase();

const physicalMap = (onQwerty: string, typed: string) =>
  new Map([...onQwerty].map((name, index) => [keyNameToCode(name), typed.charAt(index)]));

/** By position, the character that a layout types there. */
export const keyboardLayouts: Record<LayoutName, ReadonlyMap<string, string>> = {
  qwerty: new Map(),
  dvorak: physicalMap("qwertyuiop[]asdfghjkl;'zxcvbnm,./-=", "',.pyfgcrl/=aoeuidhtns-;qjkxbmwvz[]"),
  colemak: physicalMap("ertyuiopsdfgjkl;n", "fpgjluy;rstdneiok"),
  azerty: physicalMap("aqwzm,.;1234567890", "qazw,;:m&é\"'(-è_çà"),
  qwertz: physicalMap("yz;'[]\\-=", "zyöäü+#ß´"),
};

/** A layout is recognised when all of these keys type what it says. */
export const LAYOUT_PROBES: [LayoutName, string][] = [
  ["dvorak", "qwert"],
  ["colemak", "erty"],
  ["azerty", "qawz"],
  ["qwertz", "yz"],
];
