import { Link, type LinkProps } from "react-router";
import { type ButtonProps, buttonLook, classes } from "@/core/ui";

interface PageLinkProps extends Omit<LinkProps, "onClick"> {
  kind?: ButtonProps["kind"];
  /** Asked first; false keeps the page. */
  mayLeave?(): boolean;
}

/** A link to another page that looks like a button. */
export const PageLink = ({ kind = "quiet", mayLeave, className, ...rest }: PageLinkProps) => (
  <Link
    {...rest}
    onClick={(event) => {
      // With one of these keys the link opens elsewhere, and nothing is left.
      const opensElsewhere = event.ctrlKey || event.metaKey || event.shiftKey;
      if (!opensElsewhere && mayLeave?.() === false) event.preventDefault();
    }}
    className={classes(buttonLook(kind), className)}
  />
);
