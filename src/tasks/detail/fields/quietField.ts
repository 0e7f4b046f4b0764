/** Looks like text until it is touched. */
export const QUIET_FIELD =
  "h-8 rounded-md border-0 bg-transparent px-2 text-sm transition-colors hover:bg-hover focus:bg-hover focus:outline-2 focus:outline-accent/40 disabled:text-faint disabled:opacity-70 disabled:hover:bg-transparent max-md:h-11 max-md:text-[16px]";
