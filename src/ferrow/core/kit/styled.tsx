import type { ComponentProps, ElementType } from "react";
import { classes } from "@/core/ui/classes";

/** A primitive with a look. The looks stand in kit.css, so that a caller's own classes win over them. */
export function styled<Part extends ElementType>(part: Part, look: string) {
  const Plain: ElementType = part;
  return (props: ComponentProps<Part>) => <Plain {...props} className={classes(look, props.className)} />;
}
