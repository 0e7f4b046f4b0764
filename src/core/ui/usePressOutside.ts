import { type RefObject, useEffect, useRef } from "react";

/** For what opens in its place and is no `Popover`. `alsoInside` selects what belongs to it but stands elsewhere. */
export function usePressOutside(
  element: RefObject<Element | null>,
  enabled: boolean,
  onPress: () => void,
  alsoInside?: string,
) {
  const latest = useRef(onPress);
  latest.current = onPress;
  useEffect(() => {
    if (!enabled) return;
    const listen = ({ target }: PointerEvent) => {
      if (!(target instanceof Element) || (alsoInside && target.closest(alsoInside))) return;
      if (!element.current?.contains(target)) latest.current();
    };
    document.addEventListener("pointerdown", listen, true);
    return () => document.removeEventListener("pointerdown", listen, true);
  }, [element, enabled, alsoInside]);
}
