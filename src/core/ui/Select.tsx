import type { ComponentProps } from "react";
import { classes } from "./classes";

interface SelectProps extends ComponentProps<"select"> {
  /** In a box; like text until it is touched; or unseen over its parent, which shows the choice in its own way. */
  look?: "box" | "quiet" | "unseen";
}

const LOOKS = { box: "kit-field", quiet: "kit-quiet-field", unseen: "absolute inset-0 size-full opacity-0" };

/** The system's own element, so that a phone opens its picker. With a mouse the open list is ours, where it can be. */
export function Select({ look = "box", className, onKeyDown, ...rest }: SelectProps) {
  return (
    <select
      {...rest}
      className={classes("kit-select", LOOKS[look], className)}
      onKeyDown={(event) => {
        // Unlike the system's list, ours sends its keys through the page, where a menu or a form would act on them.
        if (event.target instanceof HTMLOptionElement) event.stopPropagation();
        else onKeyDown?.(event);
      }}
    />
  );
}
