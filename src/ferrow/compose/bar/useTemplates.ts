/*
 * Gives access to the user's templates through one cached query, which counts as fresh for five
 * minutes. Saving writes the answer straight into that cache, deleting has the list fetched again,
 * and both report the outcome in a toast.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import type { EmailTemplate } from "common/webmail";
import { toast } from "sonner";
import { MINUTE } from "../../core/data/ages";
import { type RpcInputs, rpcClient, useRpc } from "../../core/rpc";

export function useTemplates() {
  const queryClient = useQueryClient();
  const options = useRpc().templates.list.queryOptions(undefined, { staleTime: 5 * MINUTE });
  const { queryKey } = options;

  /** False when it failed. */
  async function save(input: RpcInputs["templates"]["create"]) {
    try {
      const { template } = await rpcClient.templates.create.mutate(input);
      // Puts the new template first and drops an entry with the same id, so a repeated save does
      // not show it twice. A list not loaded yet stays undefined, as a list of one would pass for
      // complete.
      queryClient.setQueryData(
        queryKey,
        (known) =>
          known && { templates: [template, ...known.templates.filter(({ id }) => id !== template.id)] },
      );
      toast.success("Template saved");
      return true;
    } catch (error) {
      toast.error((error as Error).message || "Failed to save template");
      return false;
    }
  }

  async function remove(id: string) {
    try {
      await rpcClient.templates.delete.mutate({ id });
      // Awaited, so the message comes after the refetch of a list in use.
      await queryClient.invalidateQueries({ queryKey });
      toast.success("Template deleted");
    } catch (error) {
      toast.error((error as Error).message || "Failed to delete template");
    }
  }

  // Deletes nothing by itself: only the button in the toast does, which stays for ten seconds.
  const askToDelete = ({ id, name }: EmailTemplate) =>
    toast(`Delete template "${name}"?`, {
      duration: 10_000,
      action: { label: "Delete", onClick: () => remove(id) },
    });

  return { templates: useQuery(options).data?.templates ?? [], save, askToDelete };
}
