import { useMutation, useQueryClient } from "@tanstack/react-query";
import { ImageOff } from "lucide-react";
import { toast } from "sonner";
import { Button } from "../../../core/kit/Button";
import { rpcClient, useRpc } from "../../../core/rpc";
import { messages } from "../../../locales";

const NOT_TRUSTED = "Failed to trust sender";

function useTrustSender() {
  const rpc = useRpc();
  const queryClient = useQueryClient();
  return useMutation({
    async mutationFn(senderEmail: string) {
      // Fresh, or the save would put old settings over newer ones.
      const { settings } = await rpcClient.settings.get.query();
      const trustedSenders = [...new Set([...(settings.trustedSenders ?? []), senderEmail])];
      const { success } = await rpcClient.settings.save.mutate({ ...settings, trustedSenders });
      if (!success) throw new Error(NOT_TRUSTED);
      await queryClient.invalidateQueries({ queryKey: rpc.settings.get.queryKey() });
    },
    onError(error) {
      console.error("Error trusting sender:", error);
      toast.error(NOT_TRUSTED);
    },
  });
}

export function HiddenImagesBanner({ senderEmail, onShow }: { senderEmail: string; onShow(): void }) {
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
