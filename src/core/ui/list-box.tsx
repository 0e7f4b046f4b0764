import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  use,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import { classes } from "./classes";
import { isComposing } from "./composition";
import { keepFocus } from "./keepFocus";
import { optionAfterKey } from "./optionAfterKey";

interface ListBoxOptions {
  count: number;
  /** By a click, or by Enter while an option is active. */
  onChoose(index: number): void;
  /** What the options were found for. When it changes, the active one comes into view again. */
  query?: string;
  /** For a list that is not always there. */
  isShown?: boolean;
  /** The arrows stop at the first and the last option instead of going round. */
  stopsAtEnds?: boolean;
  /** No option is active until an arrow is pressed. */
  startsInactive?: boolean;
  /** The pointer only lights an option up; what Enter takes stays the same. */
  ignoresPointer?: boolean;
  /** For a caller that keeps the active option itself. */
  active?: number;
  onActivate?(index: number): void;
  id?: string;
  /** An option's id is this and its index. */
  optionIdPrefix?: string;
}

/** A list whose keys are pressed in a field that keeps the focus. Spread `field` on it, and give the rest to ListBox. */
export function useListBox(options: ListBoxOptions) {
  const { count, onChoose, isShown = true, query, stopsAtEnds, startsInactive, ignoresPointer } = options;
  const ownId = useId();
  const [ownActive, setOwnActive] = useState(startsInactive ? -1 : 0);
  const { id = ownId, optionIdPrefix = `${id}-`, onActivate: activate = setOwnActive } = options;
  const active = Math.min(options.active ?? ownActive, count - 1);
  const activeId = active >= 0 ? optionIdPrefix + active : undefined;
  const pointedAt = useRef<string>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another query moves the option as well
  useEffect(() => {
    // Scrolling to what the pointer is on would bring the next option under it.
    if (activeId && activeId !== pointedAt.current) {
      document.getElementById(activeId)?.scrollIntoView({ block: "nearest" });
    }
    pointedAt.current = undefined;
  }, [activeId, query]);

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event)) return;
    const next = optionAfterKey(event.key, active, count, stopsAtEnds);
    // Enter is neither for a form around the field nor for the button that gets the focus back.
    if (next !== undefined || event.key === "Enter") event.preventDefault();
    if (next !== undefined) activate(next);
    if (event.key === "Enter" && active >= 0) onChoose(active);
  }

  function point(index: number) {
    if (ignoresPointer || index === active) return;
    pointedAt.current = optionIdPrefix + index;
    activate(index);
  }

  return {
    id,
    /** -1 for none. */
    active,
    activate,
    field: {
      role: "combobox",
      "aria-expanded": isShown,
      "aria-controls": id,
      "aria-activedescendant": activeId,
      autoComplete: "off",
      onKeyDown,
    },
    option: (index: number) => ({
      id: optionIdPrefix + index,
      "aria-selected": index === active,
      "data-hovers": ignoresPointer || undefined,
      onPointerMove: () => point(index),
      onClick: () => onChoose(index),
    }),
  };
}

export type ListBoxState = ReturnType<typeof useListBox>;

const Context = createContext<ListBoxState | null>(null);

interface ListBoxProps extends ComponentProps<"div"> {
  list: ListBoxState;
  label: string;
}

export function ListBox({ list, label, ...rest }: ListBoxProps) {
  return (
    <Context value={list}>
      <div id={list.id} role="listbox" aria-label={label} {...rest} />
    </Context>
  );
}

export function ListOption({ index, className, ...rest }: ComponentProps<"div"> & { index: number }) {
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field, which has the keys
    <div
      role="option"
      {...use(Context)?.option(index)}
      onMouseDown={keepFocus}
      {...rest}
      className={classes("kit-option", className)}
    />
  );
}
