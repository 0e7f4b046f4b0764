import type { QueryClient, QueryKey } from "@tanstack/react-query";
import { procedureOf } from ".";

/** Long enough for a list that has its answer to ask for its next page. */
const TURN_MS = 20;

export const isThreadList = ({ queryKey }: { queryKey: QueryKey }) =>
  ["mail.listThreads", "mail.listUnifiedInbox"].includes(procedureOf(queryKey));

const LOADING_ON_SCREEN = { predicate: isThreadList, type: "active", fetchStatus: "fetching" } as const;

let nextRound: Promise<void> | undefined;

async function runRound(queryClient: QueryClient) {
  do {
    await queryClient.refetchQueries(LOADING_ON_SCREEN, { cancelRefetch: false });
    await new Promise((resolve) => setTimeout(resolve, TURN_MS));
  } while (queryClient.isFetching(LOADING_ON_SCREEN) > 0);
  nextRound = undefined;
  await queryClient.invalidateQueries({ predicate: isThreadList });
}

/**
 * Resolves when the list on screen has an answer that was asked for after this call. It cuts no load short, and callers
 * share a round: under a stream of changes a list would otherwise never end a load, nor get its next page.
 */
export function refreshLists(queryClient: QueryClient) {
  nextRound ??= runRound(queryClient);
  return nextRound;
}
