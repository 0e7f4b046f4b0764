import type { ComponentProps } from "react";
import { classes } from "@/core/ui";

/** The text of a source, card or version as it is, with its line breaks. */
export const PlainText = ({ className, ...rest }: ComponentProps<"div">) => (
  <div {...rest} className={classes("wrap-anywhere whitespace-pre-wrap text-base leading-7", className)} />
);
