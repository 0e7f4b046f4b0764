import { isComposing } from "@/core/ui/composition";

/** The Escape that closes an input method's candidates closes no layer. */
export const unlessComposing = (onEscape?: (event: KeyboardEvent) => void) => (event: KeyboardEvent) => {
  if (isComposing(event)) event.preventDefault();
  else onEscape?.(event);
};
