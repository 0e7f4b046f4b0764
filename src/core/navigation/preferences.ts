import { parseJson, parseTextList } from "common/json";
import { MOBILE_NAV_MODULES } from "./modules";

export interface MobileNavState {
  /** The modules of the phone's bottom bar, in order. */
  bottom: string[];
  /** Every other module, in the order of the all-features sheet. */
  all: string[];
}

export const MOBILE_BOTTOM_NAV_MAX = 6;
const DEFAULT_MOBILE_BOTTOM_NAV: readonly string[] = ["agent", "todos", "notes", "calendar"];

const RENAMED_KEYS: Record<string, string> = { workbench: "agent", ai: "agent", weread: "reading" };
const MOBILE_KEYS = MOBILE_NAV_MODULES.map((module) => module.key);

/** The modules that a stored list names, under their present keys and each one once. */
function normaliseNavKeys(list: readonly unknown[]): string[] {
  const keys = list
    .filter((entry) => typeof entry === "string")
    .map((key) => (Object.hasOwn(RENAMED_KEYS, key) ? (RENAMED_KEYS[key] as string) : key))
    .filter((key) => MOBILE_KEYS.includes(key));
  return [...new Set(keys)];
}

function parseMobileBottomKeys(text: string): string[] {
  const list = parseJson(text);
  if (!Array.isArray(list)) return [...DEFAULT_MOBILE_BOTTOM_NAV];
  if (list.length === 0) return [];
  const keys = normaliseNavKeys(list).slice(0, MOBILE_BOTTOM_NAV_MAX);
  return keys.length > 0 ? keys : [...DEFAULT_MOBILE_BOTTOM_NAV];
}

export function readMobileNavState(bottomText: string, allText: string): MobileNavState {
  const bottom = parseMobileBottomKeys(bottomText);
  const ordered = normaliseNavKeys([...parseTextList(allText), ...MOBILE_KEYS]);
  return { bottom, all: ordered.filter((key) => !bottom.includes(key)) };
}

/** Brings sidebar preferences from before the two reading modules became one up to date. */
export function migrateLegacyNavigationPrefs(hiddenText: string, orderText: string): Record<string, string> {
  const hidden = new Set(parseTextList(hiddenText));
  const readingWasHidden = hidden.has("reading") && hidden.has("weread");
  hidden.delete("reading");
  hidden.delete("weread");
  if (readingWasHidden) hidden.add("reading");
  return {
    readingNavigationUnified: "true",
    sidebarHiddenModules: JSON.stringify([...hidden]),
    sidebarModuleOrder: JSON.stringify(normaliseNavKeys(parseTextList(orderText))),
  };
}
