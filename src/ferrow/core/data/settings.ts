import { useQuery, useQueryClient } from "@tanstack/react-query";
import type { UserSettings } from "common/webmail-settings";
import { useCallback } from "react";
import { rpcClient, useRpc } from "../rpc";

// What a failure puts on the screen asks for them too, and must not begin all over again by that.
const OPTIONS = { staleTime: Number.POSITIVE_INFINITY, retryOnMount: false };

export const useSettings = () => useQuery(useRpc().settings.get.queryOptions(undefined, OPTIONS));

export type SettingsChange = (fresh: UserSettings) => Partial<UserSettings>;

/**
 * Every save goes this way. Each sent field replaces the stored one whole, so it is made from settings that are read
 * anew: another device may have changed them.
 */
export function useChangeSettings() {
  const queryClient = useQueryClient();
  const rpc = useRpc();
  return useCallback(
    async (change: SettingsChange) => {
      const { settings } = await rpcClient.settings.get.query();
      const fields = change(settings);
      const { success } = await rpcClient.settings.save.mutate(fields);
      if (!success) throw new Error("The settings were not stored");
      const queryKey = rpc.settings.get.queryKey();
      // An answer that is on its way may be older.
      await queryClient.cancelQueries({ queryKey });
      queryClient.setQueryData(queryKey, { settings: { ...settings, ...fields } });
    },
    [queryClient, rpc],
  );
}

export const useAnimationsSetting = () => useSettings().data?.settings.animations ?? false;

/** False until the settings are there. */
export function useIsAIEnabled() {
  const settings = useSettings().data?.settings;
  return settings !== undefined && !settings.ai?.disabled;
}
