/*
 * Fetches the models that a connection can use and holds the list, the busy state and the message
 * about it. A reading starts for a stored key when the address changes, by polling every five
 * minutes, or explicitly from the form. All of them go through one shared latest, so only the
 * newest reading may write its result.
 */
import { validatePlatformApiBase } from "common/ai-profiles";
import { useEffect, useEffectEvent, useState } from "react";
import { api } from "@/core/api";
import { createLatest, usePolling } from "@/core/async";
import { formatClock } from "@/core/format/dates";
import { messageOf } from "@/core/messageOf";
import { FAILURE, hasUsableKey, type ProfileForm, profilePayload } from "./profile-form";

const EVERY_MS = 300_000;
/**
 * Matches anywhere in an id and in either case, as in "text-embedding-3-small". It only prevents a
 * suggestion; such models stay in the list.
 */
const NO_CHAT_MODEL =
  /embed|rerank|whisper|tts|image|dall-e|moderation|audio|vision-only|codex|realtime|instruct/i;
const UNREAD = { models: [] as string[], isReading: false, message: "", time: "", isManual: false };

/** The provider's list of models, for the address and the key that the form holds. */
export function useModelReading(form: ProfileForm, suggest: (model: string) => void) {
  const [state, setState] = useState(UNREAD);
  const [latest] = useState(createLatest);
  const change = (fields: Partial<typeof UNREAD>) => setState((now) => ({ ...now, ...fields }));

  async function discoverModels(isExplicit = false) {
    // Background readings give up silently here; only one the user asked for explains what is
    // missing.
    if (validatePlatformApiBase(form.api_base).error || !hasUsableKey(form)) {
      if (isExplicit) change({ message: "请先填写 API 地址和 API Key，再自动读取模型。" });
      return;
    }
    const isLatest = latest.begin();
    change({ isReading: true, message: "" });
    try {
      const answer = await api.admin.discoverAIModels(profilePayload(form));
      // A superseded answer must not touch the state, not even isReading, which by now belongs to
      // the newer reading or the reset.
      if (!isLatest()) return;
      const models = [...new Set(answer.models)].sort((a, b) => a.localeCompare(b));
      const message = models.length > 0 ? "" : "平台未返回可用模型，请检查账户权限，或手动填写模型 ID。";
      change({ isReading: false, models, message, time: formatClock(new Date()) });
      const [only, second] = models;
      // Suggests a model only if the user asked and there is no choice to make: ["a"] suggests
      // "a", ["a", "b"] suggests nothing.
      if (isExplicit && only && !second && !NO_CHAT_MODEL.test(only)) suggest(only);
    } catch (error) {
      // The earlier list and its time are kept, so a failed refresh does not take away the select.
      if (isLatest())
        change({ isReading: false, message: `${messageOf(error, FAILURE)}。可重试或手动填写模型 ID。` });
    }
  }

  function reset() {
    latest.cancel();
    setState(UNREAD);
  }

  const startOver = useEffectEvent(() => {
    reset();
    // Typing another address has already cleared has_api_key, so keystrokes there reset the list
    // without sending requests.
    if (form.has_api_key) discoverModels();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address has other models
  useEffect(() => {
    startOver();
    return latest.cancel;
  }, [form.api_base, latest]);
  usePolling({ key: form.api_base, everyMs: EVERY_MS, onReturn: false, ask: () => discoverModels() });

  return { ...state, discoverModels, reset, toggleManual: () => change({ isManual: !state.isManual }) };
}

export type ModelReading = ReturnType<typeof useModelReading>;
