/*
 * Holds the translation of one mail at a time, with its target language and the request that
 * fetches it. A request ends in a text, in a toast, or silently when it was aborted.
 */
import type { TranslationTarget } from "common/mail";
import { useEffect, useRef, useState } from "react";
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { useToast } from "@/core/ui";

export const TRANSLATION_TARGETS: { value: TranslationTarget; label: string }[] = [
  { value: "auto", label: "自动中英互译" },
  { value: "zh-CN", label: "翻译成中文" },
  { value: "en", label: "翻译成英文" },
  { value: "ja", label: "翻译成日文" },
  { value: "ko", label: "翻译成韩文" },
  { value: "fr", label: "翻译成法文" },
];

const ORIGINAL = { text: "", isTranslating: false };

/** The translation of the mail that is shown. Another mail or another target ends it; the target stays. */
export function useTranslation(emailId: number | null) {
  const toast = useToast();
  const [target, setTarget] = useState("auto");
  const [state, setState] = useState(ORIGINAL);
  const running = useRef<AbortController>(undefined);

  // Also the cleanup of the effect below, so it runs when the mail or the target changes and on
  // unmount. The controller sits in a ref, so a cleanup from an older render still aborts the
  // latest request.
  function showOriginal() {
    running.current?.abort();
    setState(ORIGINAL);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: these two are what a translation belongs to
  useEffect(() => showOriginal, [emailId, target]);

  async function translate() {
    if (emailId === null || state.isTranslating) return;
    running.current = new AbortController();
    const { signal } = running.current;
    setState({ ...state, isTranslating: true });
    try {
      const { translation } = await api.mail.translateEmail(emailId, target, signal);
      // An answer may arrive despite the abort; it belongs to the mail or target that was left.
      if (!signal.aborted) setState({ text: translation, isTranslating: false });
    } catch (error) {
      if (signal.aborted) return;
      toast.error(messageOf(error, "邮件翻译失败"));
      // The state from before the click, so an earlier translation comes back after a failed
      // retry.
      setState(state);
    }
  }

  return { ...state, target, setTarget, translate, showOriginal };
}

export type Translation = ReturnType<typeof useTranslation>;
