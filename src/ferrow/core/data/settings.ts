import { useQuery } from "@tanstack/react-query";
import { useRpc } from "../rpc";

export const useSettings = () =>
  useQuery(useRpc().settings.get.queryOptions(undefined, { staleTime: Number.POSITIVE_INFINITY }));

export const useAnimationsSetting = () => useSettings().data?.settings.animations ?? false;

/** False until the settings are there. */
export function useIsAIEnabled() {
  const settings = useSettings().data?.settings;
  return settings !== undefined && !settings.ai?.disabled;
}
