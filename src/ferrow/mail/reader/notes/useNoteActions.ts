import { useQueryClient } from "@tanstack/react-query";
import type { ThreadNote, ThreadNoteColor } from "common/webmail";
import { toast } from "sonner";
import { copyText } from "@/core/format";
import { rpcClient, useRpc } from "../../../core/rpc";
import { type MessageKey, messages } from "../../../locales";

type NameAfter<Key, Prefix extends string> = Key extends `${Prefix}${infer Name}` ? Name : never;
type Success = NameAfter<MessageKey, "common.notes.">;
type Failure = NameAfter<MessageKey, "common.notes.errors.">;

/** Each change tells how it went in a toast, and resolves with the server's answer: with none when it failed. */
export function useNoteActions(threadId: string) {
  const queryClient = useQueryClient();
  const queryKey = useRpc().notes.list.queryKey({ threadId });
  const { notes } = rpcClient;

  function run<Answer>(
    call: Promise<Answer>,
    success: Success,
    failure: Failure,
    waiting: "loading" | "saving" = "loading",
  ) {
    const done = call.then(async (answer) => {
      await queryClient.invalidateQueries({ queryKey });
      return answer;
    });
    toast.promise(done, {
      loading: messages[`common.actions.${waiting}`](),
      success: messages[`common.notes.${success}`](),
      error: messages[`common.notes.errors.${failure}`](),
    });
    return done.catch((error) => void console.error("Failed to change note:", error));
  }

  const update = (noteId: string, data: Partial<Pick<ThreadNote, "content" | "color" | "isPinned">>) =>
    notes.update.mutate({ noteId, data });

  return {
    add: (content: string, color: ThreadNoteColor) =>
      run(
        notes.create.mutate({ threadId, content, ...(color !== "default" && { color }) }),
        "noteAdded",
        "failedToAddNote",
      ),
    edit: (id: string, data: Partial<Pick<ThreadNote, "content" | "color">>) =>
      run(update(id, data), "noteUpdated", "failedToUpdateNote", "saving"),
    togglePin: ({ id, isPinned }: ThreadNote) =>
      run(
        update(id, { isPinned: !isPinned }),
        isPinned ? "noteUnpinned" : "notePinned",
        "failedToUpdateNote",
      ),
    recolor: (id: string, color: ThreadNoteColor) =>
      run(update(id, { color }), "colorChanged", "failedToUpdateNoteColor"),
    remove: (noteId: string) => run(notes.delete.mutate({ noteId }), "noteDeleted", "failedToDeleteNote"),
    reorder: (ordered: ThreadNote[]) =>
      run(notes.reorder.mutate({ notes: ordered }), "notesReordered", "failedToReorderNotes"),
    copy: ({ content }: ThreadNote) =>
      copyText(content).then(
        () => toast.success(messages["common.notes.noteCopied"]()),
        (error) => toast.error(error.message),
      ),
  };
}

export type NoteActions = ReturnType<typeof useNoteActions>;
