import type { MouseEvent } from "react";

/** A double click is one press: its second click would undo the first one, or hit the row that has moved up. */
export const firstClickOnly = (act: () => void) => (event: MouseEvent) => {
  if (event.detail <= 1) act();
};
