/** Looks like text until it is touched. */
export const QUIET_FIELD =
  "h-8 rounded-md border-0 bg-transparent text-ink transition-colors hover:bg-hover focus-visible:outline-accent/40 focus-visible:-outline-offset-2 disabled:text-faint disabled:hover:bg-transparent max-md:h-11";
