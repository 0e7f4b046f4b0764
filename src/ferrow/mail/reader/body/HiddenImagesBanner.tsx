/*
 * Tells the reader that images are hidden and offers two ways out: show them this once, through
 * the parent's `onShow`, or add the sender to the trusted ones in the settings. It never hides
 * itself; the parent stops rendering it when images may be shown.
 */
import { useMutation } from "@tanstack/react-query";
import { ImageOff } from "lucide-react";
import { toast } from "sonner";
import { useChangeSettings } from "../../../core/data/settings";
import { Button } from "../../../core/kit/Button";
import { messages } from "../../../locales";

/**
 * The new list is made from the settings that `changeSettings` passes in, with a missing list
 * taken as empty. The `Set` drops a repeated sender: ["a", "b"] with "a" added stays ["a", "b"].
 */
function useTrustSender() {
  const changeSettings = useChangeSettings();
  return useMutation({
    mutationFn: (senderEmail: string) =>
      changeSettings(({ trustedSenders = [] }) => ({
        trustedSenders: [...new Set([...trustedSenders, senderEmail])],
      })),
    onError(error) {
      console.error("Error trusting sender:", error);
      toast.error("Failed to trust sender");
    },
  });
}

export function HiddenImagesBanner({ senderEmail, onShow }: { senderEmail: string; onShow(): void }) {
  // Its pending state disables the trust button while a change is being saved. The button is also
  // off without a sender address, which would otherwise put an empty entry in the list.
  const trust = useTrustSender();
  return (
    <div className="mb-3 flex flex-wrap items-center gap-x-2 rounded-md bg-warning-soft py-1 pr-1 pl-3 text-sm">
      <ImageOff className="size-4 shrink-0 text-warning" />
      <p className="min-w-48 flex-1 py-1 text-warning">{messages["common.actions.hiddenImagesWarning"]()}</p>
      <div className="ml-auto flex">
        <Button variant="link" size="xs" className="px-2 text-ink" onClick={onShow}>
          {messages["common.actions.showImages"]()}
        </Button>
        <Button
          variant="link"
          size="xs"
          className="px-2 text-ink"
          disabled={trust.isPending || !senderEmail}
          onClick={() => trust.mutate(senderEmail)}
        >
          {messages["common.actions.trustSender"]()}
        </Button>
      </div>
    </div>
  );
}
