import { useMutation, useQueryClient } from "@tanstack/react-query";
import { type AiSettings, defaultAiSettings } from "common/webmail-settings";
import { toast } from "sonner";
import { useSettings } from "../../core/data/settings";
import { useRpc } from "../../core/rpc";
import { storeSettings } from "../saving";

const SAVING = "ai-settings";

/** A change shows at once. `save` tells of a failure itself, and calls `onSaved` only after a success. */
export function useAiSettings() {
  const rpc = useRpc();
  const queryClient = useQueryClient();
  const queryKey = rpc.settings.get.queryKey();
  const { data, isPending: isLoading } = useSettings();
  const settings: AiSettings = { ...defaultAiSettings, ...data?.settings.ai };

  const show = (ai: AiSettings) =>
    queryClient.setQueryData(queryKey, (old) => old && { settings: { ...old.settings, ai } });

  const { mutate, isPending: isSaving } = useMutation({
    mutationKey: [SAVING],
    // Each carries all the switches, so they must arrive in order.
    scope: { id: SAVING },
    mutationFn: (ai: AiSettings) => storeSettings({ ai }),
    onMutate(ai) {
      show(ai);
      return settings;
    },
    onSuccess: () => void queryClient.invalidateQueries(rpc.brain.generateSummary.pathFilter()),
    onError(_, __, former) {
      if (former) show(former);
      toast.error("Failed to save AI settings");
    },
    // Of several saves some may have failed: after the last, the server says what holds.
    onSettled() {
      if (queryClient.isMutating({ mutationKey: [SAVING] }) === 1)
        queryClient.invalidateQueries({ queryKey });
    },
  });

  function save(partial: Partial<AiSettings>, onSaved?: () => void) {
    if (data) mutate({ ...settings, ...partial }, { onSuccess: onSaved });
  }

  return { settings, save, isLoading, isSaving };
}
