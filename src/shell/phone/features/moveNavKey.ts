/*
 * Works out one move within or between the two zones without changing the given state. A real move
 * returns new arrays, while a refused or idle one returns the same object, so callers can compare
 * by identity.
 */
import { MOBILE_BOTTOM_NAV_MAX, MOBILE_NAV_MODULES, type MobileNavState } from "@/core/navigation";

export type NavZone = keyof MobileNavState;

interface NavMove {
  /** The given state itself when nothing moved. */
  state: MobileNavState;
  error?: "invalid" | "full";
}

/** Moves a module to the place of another one, or without `beforeKey` to the end of a zone. */
export function moveNavKey(state: MobileNavState, key: string, zone: NavZone, beforeKey?: string): NavMove {
  const refused: NavMove = { state, error: "invalid" };
  const isModule = MOBILE_NAV_MODULES.some((module) => module.key === key);
  // The key must stand exactly once across both zones. A duplicate or an absent key is refused.
  const places = [...state.bottom, ...state.all].filter((entry) => entry === key).length;
  if (!isModule || places !== 1) return refused;

  const source: NavZone = state.bottom.includes(key) ? "bottom" : "all";
  const rest = state[source].filter((entry) => entry !== key);
  const end = source === zone ? rest.length : state[zone].length;
  const index = beforeKey === undefined ? end : state[zone].indexOf(beforeKey);
  if (index === -1) return refused;

  if (source === zone) {
    if (index === state[zone].indexOf(key)) return { state };
    // `index` was counted with the key still in place. Moving a onto c in a, b, c inserts at 2
    // into b, c and gives b, c, a: forward moves land after the target.
    return { state: { ...state, [zone]: rest.toSpliced(index, 0, key) } };
  }
  if (zone === "bottom" && state.bottom.length >= MOBILE_BOTTOM_NAV_MAX) return { state, error: "full" };
  return {
    state: { ...state, [source]: rest, [zone]: state[zone].toSpliced(index, 0, key) },
  };
}
