import type { MouseEvent } from "react";

/** For a button that takes its row away unasked: the second click of a double click would hit the row that moves up. */
export const firstClickOnly = (act: () => void) => (event: MouseEvent) => {
  if (event.detail <= 1) act();
};
