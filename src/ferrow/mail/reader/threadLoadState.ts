type Flags = Record<"hasData" | "isFetching" | "isError" | "isPending", boolean>;

/** "unavailable": the query ended without a failure, and brought nothing to show. */
export function threadLoadState({ hasData, isFetching, isError, isPending }: Flags) {
  if (hasData) return "ready";
  if (isFetching) return "loading";
  if (isError) return "error";
  return isPending ? "loading" : "unavailable";
}
