import type { ComponentProps } from "react";
import { classes } from "./classes";
import type { Tone } from "./tones";

interface BadgeProps extends ComponentProps<"span"> {
  tone?: Tone;
  /** Filled with its colour, for what asks to be looked at. */
  solid?: boolean;
}

/** A count or a state in a word. For what the user attaches and takes away, see Chip. */
export const Badge = ({ tone = "plain", solid, className, ...rest }: BadgeProps) => (
  <span
    {...rest}
    data-tone={tone}
    data-solid={solid || undefined}
    className={classes("kit-tone kit-badge", className)}
  />
);
