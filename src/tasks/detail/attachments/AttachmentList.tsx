/*
 * Lists the open task's files and lets them be downloaded or, unless the task is read-only,
 * deleted. The rows come from the "attachments" side list, and a deletion changes that same list,
 * so the row vanishes without a reload. With no files it renders nothing.
 */
import { without } from "common/collections";
import type { TodoAttachment } from "common/tasks";
import { Download, File, Trash2 } from "lucide-react";
import { api } from "@/core/api";
import { useAttempt } from "@/core/async";
import { downloadBlob, fileSize } from "@/core/format";
import { IconButton, useToast } from "@/core/ui";
import { SideRow } from "../fields/SideRow";
import { useOpenTask, useSideList } from "../panel/OpenTaskContext";

export function AttachmentList() {
  const attachments = useSideList("attachments");
  if (attachments.length === 0) return null;
  return (
    <ul aria-label="附件" className="flex flex-col gap-1.5">
      {attachments.map((attachment) => (
        <AttachmentRow key={attachment.id} attachment={attachment} />
      ))}
    </ul>
  );
}

function AttachmentRow({ attachment }: { attachment: TodoAttachment }) {
  const { task, isReadOnly } = useOpenTask();
  const toast = useToast();
  const attempt = useAttempt();
  const { id, original_name: name, size } = attachment;

  // The file is fetched through the API as data and then saved under the name it was uploaded
  // with. Fetching inside `attempt` puts a failed request under the same error text.
  const download = () =>
    attempt("附件下载失败", async () => downloadBlob(await api.todos.downloadAttachment(id), name));

  const remove = () =>
    attempt("附件删除失败", async () => {
      // Must succeed before the list changes: if the server refuses, the lines below do not run
      // and the row stays.
      await api.todos.deleteAttachment(id);
      // Takes out this id alone and leaves the other rows in place.
      task.lists.change("attachments", (attachments) => without(attachments, id));
      toast.success("附件已删除");
    });

  return (
    <SideRow
      icon={<File size={16} />}
      actions={
        <>
          <IconButton label="下载附件" onClick={download}>
            <Download size={16} />
          </IconButton>
          {!isReadOnly && (
            <IconButton label="删除附件" onClick={remove}>
              <Trash2 size={16} />
            </IconButton>
          )}
        </>
      }
    >
      <span className="min-w-0 truncate" title={name}>
        {name}
      </span>
      <span className="shrink-0 text-faint text-xs">{fileSize(size)}</span>
    </SideRow>
  );
}
