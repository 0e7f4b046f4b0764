import type { ReactNode } from "react";
import { classes } from "./classes";

interface PageHeadingProps {
  /** A few quiet words above the title. */
  kicker?: ReactNode;
  title: ReactNode;
  /** On a phone the workspace's bar shows this title already. */
  isInPhoneBar?: boolean;
  /** Where a bar above it holds the page's first heading. */
  as?: "h1" | "h2";
  /** What the page is for. */
  children?: ReactNode;
}

export const PageHeading = ({
  kicker,
  title,
  isInPhoneBar,
  as: Title = "h1",
  children,
}: PageHeadingProps) => (
  <div className="min-w-0 flex-auto">
    {kicker && <p className="text-faint text-xs">{kicker}</p>}
    <Title
      className={classes(
        "wrap-anywhere font-semibold text-xl",
        isInPhoneBar && "max-md:hidden in-data-printed:print:block",
      )}
    >
      {title}
    </Title>
    {children && <p className="text-muted text-sm">{children}</p>}
  </div>
);
