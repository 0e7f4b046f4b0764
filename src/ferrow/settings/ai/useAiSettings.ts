import { useMutation, useMutationState, useQueryClient } from "@tanstack/react-query";
import { type AiSettings, defaultAiSettings } from "common/webmail-settings";
import { toast } from "sonner";
import { useChangeSettings, useSettings } from "../../core/data/settings";
import { useRpc } from "../../core/rpc";

const SAVING = ["ai-settings"];

/** A function makes it from the settings as they are read anew for the save. */
type Change = Partial<AiSettings> | ((fresh: AiSettings) => Partial<AiSettings>);

/** A change shows at once, and until its save has ended. `save` tells of a failure itself, and gives whether it held. */
export function useAiSettings() {
  const rpc = useRpc();
  const queryClient = useQueryClient();
  const changeSettings = useChangeSettings();
  const { data, isPending: isLoading } = useSettings();
  const stored: AiSettings = { ...defaultAiSettings, ...data?.settings.ai };
  const underWay = useMutationState({
    filters: { mutationKey: SAVING, status: "pending" },
    select: ({ state }) => state.variables as Change,
  });

  const { mutateAsync } = useMutation({
    mutationKey: SAVING,
    // One after the other, since each sends all the switches.
    scope: { id: "ai-settings" },
    mutationFn: (change: Change) =>
      changeSettings(({ ai }) => ({
        ai: { ...ai, ...(typeof change === "function" ? change(ai) : change) },
      })),
    onSuccess: () => void queryClient.invalidateQueries(rpc.brain.generateSummary.pathFilter()),
    onError: ({ message }) => toast.error("Failed to save AI settings", { description: message }),
  });

  return {
    stored,
    settings: Object.assign({}, stored, ...underWay) as AiSettings,
    save: (change: Change) =>
      mutateAsync(change).then(
        () => true,
        () => false,
      ),
    isLoading,
    isSaving: underWay.length > 0,
  };
}
