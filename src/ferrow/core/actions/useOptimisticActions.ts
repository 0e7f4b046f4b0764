import { useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { createThreadActions } from "./thread-actions";

/** The same functions at every drawing, and no reason for another one. */
export function useOptimisticActions() {
  const queryClient = useQueryClient();
  return useMemo(() => createThreadActions(queryClient), [queryClient]);
}
