import { useMutation } from "@tanstack/react-query";
import type { UserSettings } from "common/webmail-settings";
import type { SyntheticEvent } from "react";
import { toast } from "sonner";
import { sessionStore } from "@/core/storage";
import { useChangeSettings } from "../core/data/settings";
import { useUnsaved } from "../core/data/unsaved";
import { messages } from "../locales";

export function useSaveSettings() {
  const { mutateAsync, isPending } = useMutation({
    mutationFn: useChangeSettings(),
    onSuccess: () => toast.success(messages["common.settings.saved"]()),
    onError(error) {
      console.error("Failed to save settings:", error);
      toast.error(messages["common.settings.failedToSave"]());
    },
  });
  return { save: mutateAsync, isSaving: isPending };
}

/**
 * What was chosen on a page and has not been saved. Only that is sent, so that no page puts its old copy of the other
 * settings over newer ones.
 */
export function useChoices<Choices extends object>(
  page: string,
  toFields: (choices: Partial<Choices>, fresh: UserSettings) => Partial<UserSettings>,
) {
  // Next week a switch that was never saved would look as if it were.
  const [unsaved, setChoices] = useUnsaved<Partial<Choices>>(page, sessionStore);
  const choices: Partial<Choices> = unsaved ?? {};
  const { save, isSaving } = useSaveSettings();

  function submit(event: SyntheticEvent) {
    event.preventDefault();
    const forget = () => setChoices((now) => (now === choices ? undefined : now));
    save((fresh) => toFields(choices, fresh)).then(forget, () => {});
  }

  return {
    choices,
    choose: (part: Partial<Choices>) => setChoices({ ...choices, ...part }),
    submit,
    isSaving,
  };
}
