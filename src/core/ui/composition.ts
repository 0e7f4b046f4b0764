import type { KeyboardEvent as ReactKeyboardEvent } from "react";

/**
 * Whether a key belongs to an input method: Enter, comma and Escape then edit what is being composed. Safari reports
 * the key that ends a composition only by the code 229.
 */
export function isComposing(event: KeyboardEvent | ReactKeyboardEvent) {
  const { isComposing, keyCode } = "nativeEvent" in event ? event.nativeEvent : event;
  return isComposing || keyCode === 229;
}
