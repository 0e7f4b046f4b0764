/*
 * Loads the attachment list of one note and keeps, beside it, the preview being shown and a count
 * of running uploads. Requests can outlive the note they began for, so results are checked after
 * the wait: previews against `latest`, uploads and chip look-ups against `openId`. A preview owns
 * an object URL, which is revoked once nothing shows it. Changes that succeed on the server are
 * patched into the loaded list instead of loading it again.
 */
import type { CloudNoteAttachment } from "common/cloud-notes";
import { useEffect, useRef, useState } from "react";
import { api, fresh } from "@/core/api";
import { createLatest, useAttempt, useLoad } from "@/core/async";
import { downloadBlob } from "@/core/format";
import { messageOf } from "@/core/messageOf";
import { useToast } from "@/core/ui";
import { useCloudNotesStore } from "../state/CloudNotesProvider";
import { type AttachmentPreview, previewOf } from "./previewOf";

/** The files of the open note, and the one that is being looked at. */
export function useNoteAttachments(noteId: number | null) {
  // With no note the id is 0, which turns off the loading and makes `upload` and `open` return
  // early.
  const id = noteId ?? 0;
  const { data, isLoading, set, patch } = useLoad(id, () => api.cloudNotes.attachments(id), {
    enabled: id > 0,
  });
  const [shown, setShown] = useState<AttachmentPreview | null>(null);
  // A count and not a flag, since uploads can overlap: when the first of two ends, 2 becomes 1 and
  // `isUploading` stays true.
  const [uploads, setUploads] = useState(0);
  const [latest] = useState(createLatest);
  const attempt = useAttempt();
  const toast = useToast();
  const { storedNoteId } = useCloudNotesStore();
  // Callbacks keep the `id` of the render that made them. After a wait, this ref tells which note
  // is open by then.
  const openId = useRef(id);
  // A new note gets another id, and with it another list, while its first file is on the way.
  const patchShown = useRef(patch);
  patchShown.current = patch;

  // Leaving a note cancels a preview still loading and closes the one shown, so neither appears
  // over the next note.
  useEffect(() => {
    openId.current = id;
    return () => {
      latest.cancel();
      setShown(null);
    };
  }, [id, latest]);
  // The cleanup runs when another preview replaces this one, when it is closed and on unmount, so
  // `closePreview` need not revoke the URL itself.
  useEffect(() => (shown ? () => URL.revokeObjectURL(shown.url) : undefined), [shown]);

  const preview = (attachment: CloudNoteAttachment) =>
    attempt("附件预览失败", async () => {
      // Taken before the download, so the last click wins even if an earlier file arrives later. A
      // preview that lost never reaches the state, so the effect above would not free its URL and
      // it is revoked here.
      const isLatest = latest.begin();
      const next = await previewOf(attachment, await api.cloudNotes.downloadAttachment(attachment.id));
      if (isLatest()) setShown(next);
      else URL.revokeObjectURL(next.url);
    });

  return {
    list: data ?? [],
    isLoading,
    isUploading: uploads > 0,
    shown,
    preview,
    closePreview: () => setShown(null),
    async upload(file: File): Promise<CloudNoteAttachment | null> {
      if (!id) return null;
      setUploads((count) => count + 1);
      try {
        const storedId = await storedNoteId(id);
        const added = await api.cloudNotes.uploadAttachment(storedId, file);
        // If another note was opened meanwhile, the file stays uploaded but that note's list is
        // left alone. Filtering by id first keeps a file that the list already holds from standing
        // there twice.
        if (openId.current === storedId)
          patchShown.current((list) => [added, ...list.filter((other) => other.id !== added.id)]);
        toast.success("附件已上传");
        return added;
      } catch (error) {
        toast.error(messageOf(error, "上传附件失败"));
        return null;
      } finally {
        setUploads((count) => count - 1);
      }
    },
    download: (attachment: CloudNoteAttachment) =>
      attempt("下载附件失败", async () =>
        downloadBlob(await api.cloudNotes.downloadAttachment(attachment.id), attachment.original_name),
      ),
    remove: (attachment: CloudNoteAttachment) =>
      attempt("删除附件失败", async () => {
        if (!confirm(`删除附件「${attachment.original_name}」？`)) return;
        await api.cloudNotes.deleteAttachment(attachment.id);
        patch((list) => list.filter((other) => other.id !== attachment.id));
        toast.success("附件已删除");
      }),
    /** For a chip in the text, whose file may have been attached on another device. */
    open: (attachmentId: number) =>
      attempt("加载附件失败", async () => {
        if (!id) return;
        const isWanted = (attachment: CloudNoteAttachment) => attachment.id === attachmentId;
        let found = data?.find(isWanted);
        if (!found) {
          const list = await fresh(() => api.cloudNotes.attachments(id));
          // The list belongs to the note that was open at the click; storing it now would show it
          // under another note.
          if (openId.current !== id) return;
          set(list);
          found = list.find(isWanted);
        }
        if (found) await preview(found);
        else toast.error("附件已不存在");
      }),
  };
}

export type NoteAttachments = ReturnType<typeof useNoteAttachments>;
