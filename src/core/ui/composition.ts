import type { KeyboardEvent } from "react";

/**
 * Whether a key belongs to an input method: Enter, comma and Escape then edit what is being composed. Safari reports
 * the key that ends a composition only by the code 229.
 */
export const isComposing = ({ nativeEvent }: KeyboardEvent) =>
  nativeEvent.isComposing || nativeEvent.keyCode === 229;
