import type { ComponentProps } from "react";
import { classes } from "./classes";

interface GrowingTextAreaProps extends ComponentProps<"textarea"> {
  value: string;
  /** For the text, and so for the copy of it too: its type, its padding, how high it may get. */
  className: string;
  /** For the box around the two. */
  boxClassName?: string;
}

/** A text area as high as its text, in every browser: Safari before 26.2 knows no `field-sizing`. */
export function GrowingTextArea({ className, boxClassName, ...field }: GrowingTextAreaProps) {
  const look = classes("col-start-1 row-start-1", className);
  const wrapping = field.wrap === "off" ? "whitespace-pre" : "wrap-anywhere whitespace-pre-wrap";
  return (
    <div className={classes("grid grid-cols-1", boxClassName)}>
      {/* The field gets the height of this copy. */}
      <span aria-hidden className={classes("invisible overflow-hidden", wrapping, look)}>
        {field.value}{" "}
      </span>
      <textarea rows={1} {...field} className={classes("resize-none", wrapping, look)} />
    </div>
  );
}
