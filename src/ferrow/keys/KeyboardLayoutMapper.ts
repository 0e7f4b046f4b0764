import {
  codeToKeyName,
  keyboardLayouts,
  keyNameToCode,
  LAYOUT_PROBES,
  type LayoutName,
} from "./keyboard-layouts";

type LayoutMap = ReadonlyMap<string, string>;
type KeyboardNavigator = Navigator & { keyboard?: { getLayoutMap?(): Promise<LayoutMap> } };

const LAYOUT_OF_LANGUAGE: Record<string, LayoutName> = {
  fr: "azerty",
  de: "qwertz",
  at: "qwertz",
  ch: "qwertz",
};

const languages = () =>
  [navigator.language, ...(navigator.languages ?? []), document.documentElement.lang].filter(Boolean);

function analyzeLayoutFromAPI(map: LayoutMap) {
  const agrees = (layout: LayoutName, code: string) => map.get(code) === keyboardLayouts[layout].get(code);
  return LAYOUT_PROBES.find(([layout, keys]) =>
    [...keys].every((key) => agrees(layout, keyNameToCode(key))),
  )?.[0];
}

function detectLayoutFromLanguage(): LayoutName {
  if (languages().some((language) => /DV|dvorak/.test(language))) return "dvorak";
  return LAYOUT_OF_LANGUAGE[languages()[0]?.split("-")[0] ?? ""] ?? "qwerty";
}

const detectLayoutFallback = (): LayoutName => (languages().includes("en-DV") ? "dvorak" : "qwerty");

/** Shortcuts are written as characters and heard as positions; this stands between the two. QWERTY until `init` ends. */
export class KeyboardLayoutMapper {
  #layout: LayoutName = "qwerty";
  #typed: LayoutMap = new Map();

  async init() {
    const { keyboard } = navigator as KeyboardNavigator;
    const map = await keyboard?.getLayoutMap?.().catch((error) => {
      console.error("Failed to initialize KeyboardLayoutMap:", error);
    });
    if (!keyboard?.getLayoutMap) console.warn("KeyboardLayoutMap API is not supported in this browser");
    this.#layout = map ? (analyzeLayoutFromAPI(map) ?? detectLayoutFromLanguage()) : detectLayoutFallback();
    // A language is only a guess, so the browser's map holds over the table. Dvorak alone is asked for by name.
    const reported =
      map && !["qwerty", "dvorak"].includes(this.#layout) ? [...map].filter(([, key]) => key) : [];
    this.#typed = new Map([...keyboardLayouts[this.#layout], ...reported]);
  }

  /** The US name of the key that types this character; the character itself where none does. */
  positionOf(character: string) {
    const code = [...this.#typed].find(([, typed]) => typed === character.toLowerCase())?.[0];
    return code ? codeToKeyName(code) : character;
  }

  /** What a key cap shows for a key of the table of shortcuts. */
  capOf = (key: string) =>
    this.#layout === "dvorak" ? this.positionOf(key) : (this.#typed.get(keyNameToCode(key)) ?? key);
}

export const keyboardLayoutMapper = new KeyboardLayoutMapper();
