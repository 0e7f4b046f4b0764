/*
 * Finds quick matches and known addresses for the palette in what the lists have already loaded.
 * The pool takes the latest message of each listed thread, and the two functions below work on
 * that pool alone.
 */
import { type InfiniteData, useQueryClient } from "@tanstack/react-query";
import type { ListedMessage, ThreadListPage } from "common/webmail";
import { useFolder, useListedThreads, useThreads } from "../core/data/thread-list";
import { useRpc } from "../core/rpc";
import { contains } from "./search-filters";

export type QuickResult = ListedMessage & { connectionId?: string };

/** The latest message of each thread in the list on screen. Nothing is fetched for it. */
export function useQuickResultPool(): QuickResult[] {
  const rpc = useRpc();
  const queryClient = useQueryClient();
  // Disabled, so it reads the threads at hand without asking for them.
  const [, ofAccount] = useThreads({ enabled: false });
  // Active queries are those in use by a mounted component, so a cached list of an earlier search
  // is passed over.
  const [unified] = queryClient
    .getQueryCache()
    .findAll({ queryKey: rpc.mail.listUnifiedInbox.pathKey(), type: "active" });
  const pages = (unified?.state.data as InfiniteData<ThreadListPage> | undefined)?.pages;
  const ofAll = useListedThreads(pages);
  // Both lists are read before this choice, because hooks must run in the same order on each draw.
  return (useFolder() === "unified" ? ofAll : ofAccount).map(({ summary, connectionId }) => ({
    ...summary.latest,
    connectionId,
  }));
}

export function quickResults(pool: QuickResult[], text: string) {
  // A single letter would match nearly everything.
  if (text.length < 2) return [];
  const holdsText = ({ title, subject, sender }: QuickResult) =>
    [title, subject, sender.name, sender.email].some((field) => contains(field, text));
  return pool.filter(holdsText).slice(0, 5);
}

export function knownAddresses(pool: QuickResult[]) {
  const addresses = pool.flatMap(({ sender, to }) => [sender, ...to].map(({ email }) => email));
  // Duplicates go before the cut, so the cap counts 20 different addresses. They keep the order of
  // the pool, with a sender ahead of the recipients.
  return [...new Set(addresses.filter(Boolean))].slice(0, 20);
}
