import { useMutation, useQueryClient } from "@tanstack/react-query";
import type { UserSettings } from "common/webmail-settings";
import { toast } from "sonner";
import { useSettings } from "../core/data/settings";
import { rpcClient, useRpc } from "../core/rpc";
import { messages } from "../locales";

/** The server keeps the other fields, so a page never puts its old copy of them over a newer one. */
export async function storeSettings(fields: Partial<UserSettings>) {
  const { success } = await rpcClient.settings.save.mutate(fields);
  if (!success) throw new Error("The settings were not stored");
}

/** The cached settings change only once the server has them: a new language reloads the page. */
export function useSaveSettings() {
  const queryClient = useQueryClient();
  const queryKey = useRpc().settings.get.queryKey();
  const { data, refetch } = useSettings();
  const { mutate, isPending } = useMutation({
    mutationFn: storeSettings,
    onSuccess(_, fields) {
      queryClient.setQueryData(queryKey, (old) => old && { settings: { ...old.settings, ...fields } });
      toast.success(messages["common.settings.saved"]());
    },
    onError(error) {
      console.error("Failed to save settings:", error);
      toast.error(messages["common.settings.failedToSave"]());
    },
    onSettled: () => refetch(),
  });
  return { isSaving: isPending, save: (fields: Partial<UserSettings>) => data && mutate(fields) };
}
