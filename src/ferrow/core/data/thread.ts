/*
 * Holds the queries about a single mail thread: its messages, their processed bodies, a draft, the
 * notes and the summary. `usePrefetchThread` and `useThread` ask for the same `mail.get` query
 * with the same ages, so a thread fetched ahead is found in the cache when it is opened. A
 * processed body is found only if id, image choice, theme and text length are the same as in the
 * prefetch, since its key is made of these.
 */
import { queryOptions, useQuery, useQueryClient } from "@tanstack/react-query";
import type { MailMessage, ProcessedEmailContent } from "common/webmail";
import type { UserSettings } from "common/webmail-settings";
import { useCallback, useMemo } from "react";
import { messages } from "../../locales";
import { useAddressKey } from "../address";
import { rpcClient, useRpc } from "../rpc";
import { currentTheme } from "../theme";
import { HOUR, MINUTE } from "./ages";
import { useIsAIEnabled } from "./settings";

/** Whole threads are large and are not stored, so one that nobody shows goes soon. */
const THREAD_AGES = { staleTime: HOUR, gcTime: 5 * MINUTE };

/**
 * The general setting decides first; otherwise the sender's address must stand in `trustedSenders`
 * letter for letter, as `includes` compares exactly. Without settings the answer is false.
 */
export const shouldLoadImages = (settings: UserSettings | undefined, senderEmail?: string) =>
  Boolean(settings?.externalImages || (senderEmail && settings?.trustedSenders?.includes(senderEmail)));

interface BodyToProcess {
  messageId: string;
  html: string;
  shouldLoadImages: boolean;
  theme: "light" | "dark";
  enabled?: boolean;
}

/**
 * `enabled` is taken out of the argument because the rest, `body`, is sent to the server as it is.
 * The length stands in the key for the text: when a body grows from 2000 to 90000 characters it
 * gets an entry of its own.
 */
export const emailContentQueryOptions = ({ enabled = true, ...body }: BodyToProcess) =>
  queryOptions({
    // While its server is out of reach a large mail has only its beginning, which must not outlast the whole text.
    queryKey: ["email-content", body.messageId, body.shouldLoadImages, body.theme, body.html.length],
    async queryFn(): Promise<ProcessedEmailContent> {
      const { processedHtml, hasBlockedImages } = await rpcClient.mail.processEmailContent.mutate(body);
      return { html: processedHtml, hasBlockedImages };
    },
    enabled,
    staleTime: 30 * MINUTE,
    gcTime: HOUR,
    refetchOnMount: false,
  });

/** Brings a thread and the body of its latest message, so that opening it waits for nothing. */
export function usePrefetchThread() {
  const rpc = useRpc();
  const queryClient = useQueryClient();
  return useCallback(
    async (id: string) => {
      const options = rpc.mail.get.queryOptions({ id }, { ...THREAD_AGES, meta: { noGlobalError: true } });
      // A failed fetch turns into undefined and ends the prefetch at the check below, so the
      // caller gets no rejection.
      const thread = await queryClient.fetchQuery(options).catch(() => undefined);
      // Drafts are passed over: of a received message followed by a draft, the received one is
      // prepared.
      const latest = thread?.messages.findLast(({ isDraft }) => !isDraft);
      // Only read from the cache, not fetched. Without settings the image choice would be a guess,
      // and the body could land under a key that nobody asks for.
      const settings = queryClient.getQueryData(rpc.settings.get.queryKey())?.settings;
      if (!latest?.decodedBody || !settings) return;
      await queryClient.prefetchQuery(
        emailContentQueryOptions({
          messageId: latest.id,
          html: latest.decodedBody,
          shouldLoadImages: shouldLoadImages(settings, latest.sender.email),
          theme: currentTheme().resolvedTheme,
        }),
      );
    },
    [rpc, queryClient],
  );
}

/**
 * One shared array, so that `drafts` stays the same object while there is no thread and effects
 * that depend on it don't run again.
 */
const NO_DRAFTS: MailMessage[] = [];

/** `data.messages` are those that were sent or received; the drafts stand beside them. */
export function useThread(threadId: string | null | undefined) {
  const options = { ...THREAD_AGES, enabled: Boolean(threadId) };
  // The empty id only satisfies the type: without a `threadId` the query is disabled.
  const query = useQuery(useRpc().mail.get.queryOptions({ id: threadId ?? "" }, options));
  const { data: thread, error, isError, isLoading, refetch } = query;
  // `filter` makes new arrays at each call, so the split is kept until the query yields another
  // thread object.
  const apart = useMemo(
    () => ({
      data: thread && { ...thread, messages: thread.messages.filter(({ isDraft }) => !isDraft) },
      drafts: thread?.messages.filter(({ isDraft }) => isDraft) ?? NO_DRAFTS,
    }),
    [thread],
  );
  // `query` is the untouched result: its own `data.messages` still includes the drafts.
  return { ...apart, error, isError, isLoading, refetch, query };
}

export function useOpenThread(threadId?: string | null) {
  // Only null and undefined fall back to the address. An empty string is passed on and leaves the
  // query disabled.
  const inAddress = useAddressKey("threadId");
  return useThread(threadId ?? inAddress);
}

export const useDraft = (draftId: string | null | undefined) =>
  useQuery(
    useRpc().drafts.get.queryOptions({ id: draftId ?? "" }, { staleTime: HOUR, enabled: Boolean(draftId) }),
  );

export function useThreadNotes(threadId: string) {
  const meta = { customError: messages["common.notes.errors.failedToLoadNotes"]() };
  return useQuery(useRpc().notes.list.queryOptions({ threadId }, { staleTime: 5 * MINUTE, meta }));
}

export function useThreadSummary(threadId: string, enabled = true) {
  // The caller can switch the summary off but not on: the AI setting has to allow it as well.
  const options = { staleTime: HOUR, gcTime: HOUR, enabled: useIsAIEnabled() && enabled };
  return useQuery(useRpc().brain.generateSummary.queryOptions({ threadId }, options));
}
