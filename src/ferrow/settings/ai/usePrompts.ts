import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import type { PromptType } from "common/webmail";
import { defaultSystemPrompts } from "common/webmail-prompts";
import { toast } from "sonner";
import { useUnsaved } from "../../core/data/unsaved";
import { rpcClient, useRpc } from "../../core/rpc";
import { type PromptEdit, promptState } from "./promptState";

const BUILT_IN = defaultSystemPrompts();

export function usePrompts() {
  const { getPrompts, generateSummary } = useRpc().brain;
  const queryClient = useQueryClient();
  const { data: stored, error, refetch } = useQuery(getPrompts.queryOptions());
  const [edits = {}, setEdits] = useUnsaved<Partial<Record<PromptType, PromptEdit>>>("prompts");

  const stateOf = (type: PromptType) => promptState(BUILT_IN[type], stored?.[type], edits[type]);
  const setEdit = (type: PromptType, edit?: PromptEdit) => setEdits((old) => ({ ...old, [type]: edit }));

  const { mutate, isPending: isSaving } = useMutation({
    mutationFn: ({ type, toStore }: { type: PromptType; edited?: PromptEdit; toStore: string }) =>
      rpcClient.brain.updatePrompt.mutate({ promptType: type, content: toStore }),
    onSuccess(_, { type, edited, toStore }) {
      toast.success("Prompt updated");
      queryClient.setQueryData(getPrompts.queryKey(), (old) => ({ ...old, [type]: toStore }));
      // What was typed during the save is a new edit.
      setEdits((old) => (old?.[type] === edited ? { ...old, [type]: undefined } : old));
      queryClient.invalidateQueries(getPrompts.pathFilter());
      queryClient.invalidateQueries(generateSummary.pathFilter());
    },
    onError: ({ message }) => toast.error(message || "Failed to update prompt"),
  });

  return {
    hasArrived: stored !== undefined,
    failure: stored ? null : error,
    retry: () => refetch(),
    isSaving,
    stateOf,
    /** Typed back to what is stored, it is no edit, and follows what another device stores. */
    edit: (type: PromptType, text: string) =>
      setEdit(type, text === stateOf(type).saved && !isSaving ? undefined : text),
    discard: (type: PromptType) => setEdit(type),
    reset: (type: PromptType) => setEdit(type, stateOf(type).saved === BUILT_IN[type] ? undefined : null),
    save: (type: PromptType) => mutate({ type, edited: edits[type], toStore: stateOf(type).toStore }),
  };
}
