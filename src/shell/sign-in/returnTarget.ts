/** The page that the guard turned away from, with its query; the landing page when there is none of ours. */
export function returnTarget(routeState: unknown): string {
  const { from } = (routeState ?? {}) as { from?: { pathname?: string; search?: string } };
  const path = from?.pathname ?? "";
  const isOurs = path.startsWith("/") && !path.startsWith("//");
  return isOurs ? path + (from?.search ?? "") : "/agent";
}
