import type { ComponentProps } from "react";

/** Opens in a new tab, and the page there learns nothing of ours. */
export const OutsideLink = (props: ComponentProps<"a">) => (
  <a {...props} target="_blank" rel="noopener noreferrer" />
);
