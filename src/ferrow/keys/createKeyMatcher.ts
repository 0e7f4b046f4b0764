import { toHotkeyString } from "./key-names";
import { codeToKeyName } from "./keyboard-layouts";

export type KeyPress = Pick<
  KeyboardEvent,
  "code" | "key" | "repeat" | "shiftKey" | "altKey" | "metaKey" | "ctrlKey"
>;

const MODIFIERS = { shift: "shiftKey", alt: "altKey", meta: "metaKey", control: "ctrlKey" } as const;

/** "?" lies elsewhere on every layout, so it is known by what it types. */
const nameOf = ({ key, code }: KeyPress) => (key === "?" ? key : codeToKeyName(code));

function parse(keys: string[]) {
  const names = toHotkeyString(keys).toLowerCase().split("+");
  const plain = names.filter((name) => !(name in MODIFIERS));
  return { names, last: plain.at(-1), leader: plain.at(-2) };
}

/** Follows the keyboard, and says which bindings a press means. */
export function createKeyMatcher() {
  const held = new Set<string>();
  /** Keys that went down after a leader such as "g". For as long as they repeat, they are no keys of their own. */
  const led = new Set<string>();
  let previous: string | undefined;

  return {
    press<Binding extends { keys: string[] }>(event: KeyPress, bindings: Binding[]) {
      const name = nameOf(event);
      const parsed = bindings.map((binding) => ({ binding, ...parse(binding.keys) }));
      const candidates = parsed.filter(
        ({ names, last }) =>
          last === name &&
          Object.entries(MODIFIERS).every(([modifier, flag]) => event[flag] === names.includes(modifier)),
      );
      if (!event.repeat) {
        const isLeaderHeld = parsed.some(({ leader }) => leader && held.has(leader));
        // Who lets go of "g" too early still meant the drafts by "d", and not the bin.
        const missedLeader = candidates.some(({ leader }) => leader && leader === previous);
        if (isLeaderHeld || missedLeader) led.add(name);
        else led.delete(name);
        previous = name;
      }
      held.add(name);
      return candidates
        .filter(({ leader }) => (leader ? held.has(leader) : !led.has(name)))
        .map(({ binding }) => binding);
    },

    release(event: KeyPress) {
      // A Mac tells of no key that rises while Command is down.
      if (event.key === "Meta") held.clear();
      else held.delete(nameOf(event));
    },

    /** For when keys may have risen unheard. */
    forget() {
      held.clear();
      previous = undefined;
    },
  };
}
