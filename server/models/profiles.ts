/*
 * Stores the connections to model providers with their keys sealed, and tells which one is active.
 * A save passes through keyOf, which picks the typed or the stored key, and the result is sealed
 * before it is written. What list and save give out has gone through show, which removes the key;
 * only active and keyOf return a readable one. At most one record is active, which activate and
 * remove both keep to, and a connection from the environment blocks switching.
 */
import { type AIProfileList, type AIProviderProfile, KEY_MISSING } from "common/ai-profiles";
import type { z } from "zod";
import type { Backend } from "../core/backend";
import { EVERYONE, type Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import { createSecrets } from "../core/secrets";
import type { addressAndKey, profileBody } from "./bodies";
import type { Connection } from "./provider";

interface StoredProfile
  extends Stored,
    Omit<AIProviderProfile, "id" | "has_api_key" | "credential_recovery_required"> {
  sealed_key: string;
  is_active: boolean;
}

const PROFILE = defineKind<StoredProfile>("ai_profile");

/** The way to a model server on this machine or network. It overrides every profile. */
export function environmentConnection(): Connection | undefined {
  // An empty address or model counts as unset. The key may be empty, and an empty AI_PROVIDER
  // becomes "local".
  const { AI_API_BASE, AI_MODEL, AI_API_KEY = "", AI_PROVIDER } = process.env;
  if (!AI_API_BASE || !AI_MODEL) return undefined;
  return {
    api_base: AI_API_BASE,
    model: AI_MODEL,
    key: AI_API_KEY,
    provider_id: AI_PROVIDER || "local",
    isTrusted: true,
  };
}

export function createProfiles(backend: Backend) {
  const records = backend.data.collection(PROFILE);
  const { seal, unseal } = createSecrets(backend);
  const active = () => records.list(EVERYONE).find(({ is_active }) => is_active);

  function find(id: number) {
    const profile = records.get(EVERYONE, id);
    if (!profile) throw notFound("连接不存在或已被删除");
    return profile;
  }

  // Drops the sealed key and tells instead whether it can still be unsealed. Ids go out as
  // strings.
  const show = ({
    id,
    revision: _,
    is_active: __,
    sealed_key,
    ...fields
  }: StoredProfile): AIProviderProfile => ({
    ...fields,
    id: String(id),
    has_api_key: true,
    credential_recovery_required: unseal(sealed_key) === undefined,
  });

  /** The typed key, or else the stored one, which goes to no other address than the one it was stored with. */
  function keyOf({ api_key, api_base, profile_id }: z.output<typeof addressAndKey>): string {
    const stored = records.get(EVERYONE, Number(profile_id));
    // A typed key wins. Without one, a stored key that cannot be unsealed ends in the same refusal
    // as a changed address.
    const key = api_key || (stored?.api_base === api_base && unseal(stored.sealed_key));
    if (!key) throw new Refusal(400, KEY_MISSING);
    return key;
  }

  return {
    keyOf,
    /** Without a `key` when that can no longer be read. */
    active() {
      const profile = active();
      return profile && { ...profile, key: unseal(profile.sealed_key) };
    },
    list(): AIProfileList {
      const id = active()?.id;
      return {
        profiles: records.list(EVERYONE).map(show),
        active_profile_id: id ? String(id) : null,
        source: environmentConnection() ? "environment" : id ? "profile" : "none",
      };
    },
    save(body: z.output<typeof profileBody>, id?: number): AIProviderProfile {
      const { profile_id: _, api_key: __, ...form } = body;
      if (id !== undefined) find(id);
      // The id argument replaces any profile_id in the body, so an update can fall back only on
      // its own stored key.
      const fields = { ...form, sealed_key: seal(keyOf({ ...body, profile_id: id?.toString() })) };
      return show(
        id === undefined
          ? records.insert(EVERYONE, { ...fields, is_active: false })
          : records.update(EVERYONE, id, fields),
      );
    },
    activate(id: number) {
      const { enabled, sealed_key } = find(id);
      if (environmentConnection()) throw new Refusal(409, "当前服务由服务器环境变量管理，移除后才能切换连接");
      if (!enabled) throw new Refusal(400, "请先启用此连接");
      if (unseal(sealed_key) === undefined) throw new Refusal(400, KEY_MISSING);
      // Both updates stand or fall together, else a failure between them would leave no profile
      // active. Activating the active one turns it off and on again.
      backend.data.transaction(() => {
        const before = active();
        if (before) records.update(EVERYONE, before.id, { is_active: false });
        records.update(EVERYONE, id, { is_active: true });
      });
    },
    remove(id: number) {
      if (find(id).is_active) throw new Refusal(409, "先切换到其他连接再删除");
      records.remove(EVERYONE, id);
    },
  };
}
