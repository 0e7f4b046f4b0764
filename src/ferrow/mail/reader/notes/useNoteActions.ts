/*
 * Offers the changes to a thread's notes as functions for the components. Those that call the
 * server share `run`, which fetches the list again, shows the toast and turns a failure into an
 * undefined result. Copying goes to the clipboard and needs none of this.
 */
import { useQueryClient } from "@tanstack/react-query";
import type { ThreadNote, ThreadNoteColor } from "common/webmail";
import { toast } from "sonner";
import { copyText } from "@/core/format";
import { isRefusal, rpcClient, useRpc } from "../../../core/rpc";
import { type MessageKey, messages } from "../../../locales";

/**
 * Takes the rest of a key after its prefix: "common.notes.noteAdded" gives "noteAdded". A name
 * without a message thus fails to compile.
 */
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
    const refresh = () => queryClient.invalidateQueries({ queryKey });
    // Resolves only after the list has been fetched again, so that a caller such as SortableNotes
    // can drop its local state without the old order showing for a moment.
    const done = call.then(async (answer) => {
      await refresh();
      return answer;
    });
    // It may have failed for what another device has done.
    done.catch(refresh);
    // Gets `done` itself, before the catch below, or it would report a failure as a success.
    toast.promise(done, {
      loading: messages[`common.actions.${waiting}`](),
      success: messages[`common.notes.${success}`](),
      // A 409 refusal shows the server's own message; other errors get the general text of the
      // action.
      error: (error) =>
        isRefusal(error, 409) ? error.message : messages[`common.notes.errors.${failure}`](),
    });
    // The result never rejects. Callers can simply await it and take undefined as failure, which
    // the forms rely on to be released again.
    return done.catch((error) => void console.error("Failed to change note:", error));
  }

  // Of the actions below, only `edit` passes `replaces`; pinning and recolouring leave the text
  // alone.
  const update = (
    noteId: string,
    data: Partial<Pick<ThreadNote, "content" | "color" | "isPinned">>,
    replaces?: string[],
  ) => notes.update.mutate({ noteId, data, replaces });

  return {
    // The default colour is left out of the request.
    add: (content: string, color: ThreadNoteColor, key?: string) =>
      run(
        notes.create.mutate({ threadId, content, ...(color !== "default" && { color }), key }),
        "noteAdded",
        "failedToAddNote",
      ),
    /** Fails where the note holds another text than those that this may replace. */
    edit: (
      id: string,
      data: Partial<Pick<ThreadNote, "content" | "color">>,
      replaces: string[] | undefined,
    ) => run(update(id, data, replaces), "noteUpdated", "failedToUpdateNote", "saving"),
    // Asks for the opposite of the state in the given note, which is the one the reader saw.
    togglePin: ({ id, isPinned }: ThreadNote) =>
      run(
        update(id, { isPinned: !isPinned }),
        isPinned ? "noteUnpinned" : "notePinned",
        "failedToUpdateNote",
      ),
    recolor: (id: string, color: ThreadNoteColor) =>
      run(update(id, { color }), "colorChanged", "failedToUpdateNoteColor"),
    remove: (noteId: string) => run(notes.delete.mutate({ noteId }), "noteDeleted", "failedToDeleteNote"),
    // Expects the whole list with its new order numbers, as reorderNotes returns it.
    reorder: (ordered: ThreadNote[]) =>
      run(notes.reorder.mutate({ notes: ordered }), "notesReordered", "failedToReorderNotes"),
    copy: ({ content }: ThreadNote) =>
      copyText(content).then(
        () => toast.success(messages["common.notes.noteCopied"]()),
        (error) => toast.error(error.message),
      ),
  };
}

/**
 * Derived from the hook, so a new action reaches the components' props without a second
 * declaration.
 */
export type NoteActions = ReturnType<typeof useNoteActions>;
