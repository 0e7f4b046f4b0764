import { useQueryClient } from "@tanstack/react-query";
import type { DraftThreading } from "common/webmail";
import { useLayoutEffect, useRef, useState } from "react";
import { setAddressKeys } from "../../core/address";
import { hideDraft } from "../../core/data/hidden-drafts";
import { useSettings } from "../../core/data/settings";
import { useRpc } from "../../core/rpc";
import { type ComposerHost, type ComposerStart, createComposer } from "./createComposer";
import { keepSafe } from "./leaving";

export interface Hosting {
  /** Read once. */
  start: ComposerStart;
  connectionId: string | undefined;
  /** For a reply: where its draft belongs. */
  threading?: DraftThreading & { threadId: string };
  forwardsFiles?: boolean;
  onSendEmail: ComposerHost["send"];
  /** Also after a mail that went. */
  onClose(): void;
}

/** A composer that lives as long as its caller, and ties its draft to the address and to the cache. */
export function useHostedComposer(hosting: Hosting) {
  const [rpc, queryClient] = [useRpc(), useQueryClient()];
  const compression = useSettings().data?.settings.imageCompression ?? "medium";
  const now = useRef({ ...hosting, compression });
  useLayoutEffect(() => {
    now.current = { ...hosting, compression };
  });

  const [{ composer, show }] = useState(() => {
    // Once it has gone, the address speaks of whatever came after it.
    let isShown = false;
    const close = () => isShown && now.current.onClose();

    function refreshThread() {
      const threadId = now.current.threading?.threadId;
      if (!threadId || !composer.store.getState().saveStatus) return;
      queryClient.invalidateQueries({ queryKey: rpc.mail.get.queryKey({ id: threadId }) });
      queryClient.invalidateQueries({ queryKey: rpc.drafts.forThread.queryKey({ threadId }) });
    }

    const composer = createComposer(hosting.start, {
      place: () => ({ connectionId: now.current.connectionId, ...now.current.threading }),
      isForward: () => now.current.threading?.isForward ?? false,
      forwardsFiles: () => now.current.forwardsFiles ?? false,
      compression: () => now.current.compression,
      send: (email, owedSave) => now.current.onSendEmail(email, owedSave),
      onSaved(id) {
        if (isShown) setAddressKeys({ draftId: id });
        queryClient.invalidateQueries({ queryKey: rpc.drafts.get.queryKey({ id }), refetchType: "none" });
      },
      onDeleted: hideDraft,
      onClose: close,
    });

    function show() {
      isShown = true;
      const leave = keepSafe(composer, refreshThread);
      return () => {
        isShown = false;
        leave();
      };
    }
    return { composer, show };
  });

  useLayoutEffect(() => {
    const { draftId } = composer.store.getState();
    if (draftId) setAddressKeys({ draftId });
    composer.saver.saveSoon();
    return show();
  }, [composer, show]);

  return composer;
}
