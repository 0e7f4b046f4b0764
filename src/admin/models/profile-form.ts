/*
 * Builds the connection form, blank, from a provider or from a saved profile, and turns it back
 * into the payload for the API. A typed key lives only in api_key; a stored one is known just by
 * its flags.
 */
import {
  type AIProfilePayload,
  type AIProviderProfile,
  DEFAULT_MAX_TOKENS,
  validatePlatformApiBase,
} from "common/ai-profiles";
import { inferProviderId, presetOf } from "./presets";

export type ProfileForm = AIProviderProfile & { api_key: string };

export const FAILURE = "操作失败，请重试";

/** A key belongs to its address: with another one, the form has none. */
export const WITHOUT_KEY = { api_key: "", has_api_key: false, credential_recovery_required: false };

export function providerFields(id: string) {
  const { name, base } = presetOf(id);
  return { provider_id: id, name, api_base: base, model: "", ...WITHOUT_KEY };
}

export const blankProfileForm = (): ProfileForm => ({
  id: "",
  system_prompt: "",
  temperature: 0.7,
  max_tokens: DEFAULT_MAX_TOKENS,
  enabled: true,
  ...providerFields("deepseek"),
});

export function formOf(profile: AIProviderProfile): ProfileForm {
  // A missing or "custom" provider is inferred from the address, so a profile whose address equals
  // a preset's base opens under that preset.
  const isNamed = profile.provider_id && profile.provider_id !== "custom";
  return {
    ...profile,
    api_key: "",
    provider_id: isNamed ? profile.provider_id : inferProviderId(profile.api_base),
  };
}

/**
 * A typed key is enough even when the stored one needs recovery.
 */
export const hasUsableKey = (form: ProfileForm) =>
  form.api_key.trim() !== "" || (form.has_api_key && !form.credential_recovery_required);

/**
 * A blank key becomes undefined, so that an edit leaves the stored key in place.
 */
export const profilePayload = (form: ProfileForm): AIProfilePayload => ({
  ...form,
  profile_id: form.id || null,
  api_base: validatePlatformApiBase(form.api_base).value,
  api_key: form.api_key.trim() || undefined,
});
