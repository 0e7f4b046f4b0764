import { classes } from "@/core/ui";

/** A line of the drawer that leads somewhere or folds. */
export const rowClasses = (more?: string) =>
  classes(
    "flex h-11 w-full items-center gap-2.5 rounded-md px-2.5 text-left text-lg transition-colors hover:bg-hover active:bg-pressed aria-[current=page]:bg-accent-soft aria-[current=page]:text-accent",
    more,
  );
