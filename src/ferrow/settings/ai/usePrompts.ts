/*
 * Joins the stored prompts with the user's unsaved edits and saves them one prompt at a time.
 * Beside each edit it keeps the stored texts the edit knows of, which is how a text from another
 * device is told from the user's own. A save adds its text to that list, sends it, and on success
 * writes it to the query cache before the edit is dropped.
 */
import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import type { PromptType } from "common/webmail";
import { defaultSystemPrompts } from "common/webmail-prompts";
import { toast } from "sonner";
import { isForeign } from "../../core/data/changed-elsewhere";
import { useUnsaved } from "../../core/data/unsaved";
import { rpcClient, useRpc } from "../../core/rpc";
import { type PromptEdit, promptState } from "./promptState";

/**
 * Made once, when the module loads. `promptState` compares texts by equality, so every comparison
 * must use the same copy.
 */
const BUILT_IN = defaultSystemPrompts();

/**
 * Undefined means no edit, null the built-in text, and a string what was typed; an empty string is
 * an edit too.
 */
interface Edits extends Partial<Record<PromptType, PromptEdit>> {
  /** For each edit what was stored when it began, and what was sent since. */
  known?: Partial<Record<PromptType, string[]>>;
}

/**
 * Edits of other prompts are kept. The known texts go together with the edit, so the next one
 * starts from what is stored then.
 */
const withEdit = (old: Edits | undefined, type: PromptType, edit?: PromptEdit, known?: string[]): Edits => ({
  ...old,
  [type]: edit,
  known: { ...old?.known, [type]: edit === undefined ? undefined : known },
});

interface Save {
  type: PromptType;
  edited?: PromptEdit;
  toStore: string;
  replaces?: string[];
}

export function usePrompts() {
  const { getPrompts, generateSummary } = useRpc().brain;
  const queryClient = useQueryClient();
  const { data: stored, error, refetch } = useQuery(getPrompts.queryOptions());
  const [edits = {}, setEdits] = useUnsaved<Edits>("prompts");

  const storedText = (type: PromptType) => stored?.[type] ?? "";
  const stateOf = (type: PromptType) => promptState(BUILT_IN[type], stored?.[type], edits[type]);
  // The known texts are set when an edit begins and kept while it goes on. With "A" stored and
  // "AB" typed, they are ["A"]; if "X" then arrives, further typing does not add it, and it stays
  // recognisable as foreign.
  const setEdit = (type: PromptType, edit?: PromptEdit) =>
    setEdits((old) => withEdit(old, type, edit, old?.known?.[type] ?? [storedText(type)]));

  const { mutate, isPending: isSaving } = useMutation({
    mutationFn: ({ type, toStore, replaces }: Save) =>
      rpcClient.brain.updatePrompt.mutate({ promptType: type, content: toStore, replaces }),
    onSuccess(_, { type, edited, toStore }) {
      toast.success("Prompt updated");
      // The cache comes first: if the edit went before it, the old stored text could show for a
      // moment.
      queryClient.setQueryData(getPrompts.queryKey(), (old) => ({ ...old, [type]: toStore }));
      // What was typed during the save is a new edit.
      setEdits((old) => withEdit(old, type, old?.[type] === edited ? undefined : old?.[type], [toStore]));
      queryClient.invalidateQueries(generateSummary.pathFilter());
    },
    onError: ({ message }) => toast.error(message || "Failed to update prompt"),
    // It may have failed for what another device has stored.
    onSettled: () => void queryClient.invalidateQueries(getPrompts.pathFilter()),
  });

  function save(type: PromptType) {
    const [edited, replaces, { toStore }] = [edits[type], edits.known?.[type], stateOf(type)];
    // The sent text becomes known before the request, so that it is not taken for another device's
    // if it arrives early. From "A" to "B", the known texts become ["A", "B"], while `replaces` is
    // still ["A"].
    setEdits((old) => withEdit(old, type, edited, replaces && [...replaces, toStore]));
    mutate({ type, edited, toStore, replaces });
  }

  return {
    hasArrived: stored !== undefined,
    failure: stored ? null : error,
    // Wrapped so that a click event is not passed to `refetch` as its options.
    retry: () => refetch(),
    isSaving,
    stateOf,
    isChangedElsewhere: (type: PromptType) =>
      isForeign(storedText(type), stateOf(type).toStore, edits.known?.[type]),
    // The other device's text becomes the one known text, so the notice goes and the next save
    // names it in `replaces`.
    keepOwn: (type: PromptType) => setEdits((old) => withEdit(old, type, old?.[type], [storedText(type)])),
    /** Typed back to what is stored, it is no edit, and follows what another device stores. */
    edit: (type: PromptType, text: string) =>
      setEdit(type, text === stateOf(type).saved && !isSaving ? undefined : text),
    discard: (type: PromptType) => setEdit(type),
    // With "X" stored the edit becomes null: the built-in text shows as unsaved, and a save sends
    // "". If the built-in text is what is stored, dropping the edit is enough.
    reset: (type: PromptType) => setEdit(type, stateOf(type).saved === BUILT_IN[type] ? undefined : null),
    save,
  };
}
