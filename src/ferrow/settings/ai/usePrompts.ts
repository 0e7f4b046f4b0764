import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { PROMPT_TYPES, type PromptType } from "common/webmail";
import { defaultSystemPrompts } from "common/webmail-prompts";
import { toast } from "sonner";
import { useUnloadGuard } from "@/core/saving";
import { useUnsaved } from "../../core/data/unsaved";
import { rpcClient, useRpc } from "../../core/rpc";
import { promptState } from "./promptState";

const BUILT_IN = defaultSystemPrompts();

export function usePrompts() {
  const { getPrompts, generateSummary } = useRpc().brain;
  const queryClient = useQueryClient();
  const { data: stored, error, refetch } = useQuery(getPrompts.queryOptions());
  const [edits = {}, setEdits] = useUnsaved<Partial<Record<PromptType, string>>>("prompts");

  const stateOf = (type: PromptType) => promptState(BUILT_IN[type], stored?.[type], edits[type]);
  useUnloadGuard(PROMPT_TYPES.some((type) => stateOf(type).isEdited));
  const edit = (type: PromptType, text: string | undefined) => setEdits((old) => ({ ...old, [type]: text }));

  const { mutate, isPending: isSaving } = useMutation({
    mutationFn: ({ type, toStore }: { type: PromptType; text: string; toStore: string }) =>
      rpcClient.brain.updatePrompt.mutate({ promptType: type, content: toStore }),
    onSuccess(_, { type, text, toStore }) {
      toast.success("Prompt updated");
      queryClient.setQueryData(getPrompts.queryKey(), (old) => ({ ...old, [type]: toStore }));
      // What was typed during the save is a new edit.
      setEdits((old) => (old?.[type] === text ? { ...old, [type]: undefined } : old));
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
    edit,
    reset: (type: PromptType) => edit(type, BUILT_IN[type]),
    save: (type: PromptType) => mutate({ type, ...stateOf(type) }),
  };
}
