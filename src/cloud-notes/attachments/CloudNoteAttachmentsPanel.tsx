/*
 * Lists a note's attachments in a side panel, with upload, recording, preview, download and
 * removal. Data and actions come from `NoteAttachments`; the panel itself holds just a reference
 * to a hidden file input. The upload button clicks that input, whose change event passes the
 * chosen file to `upload`. A finished recording reaches the same function through
 * `VoiceRecorderButton`.
 */
import { Download, Paperclip, Trash2, Upload } from "lucide-react";
import { useRef } from "react";
import { Button, IconButton, LoadingState } from "@/core/ui";
import { NoteSidePanel } from "../NoteSidePanel";
import type { NoteAttachments } from "./useNoteAttachments";
import { VoiceRecorderButton } from "./VoiceRecorderButton";

export function CloudNoteAttachmentsPanel({
  attachments,
  close,
}: {
  attachments: NoteAttachments;
  close(): void;
}) {
  const { list, isLoading, isUploading, upload, preview, download, remove } = attachments;
  // Lets the styled button open the browser's file dialog, which takes a click on the input
  // itself.
  const picker = useRef<HTMLInputElement>(null);

  const tools = (
    <>
      <input
        ref={picker}
        type="file"
        hidden
        onChange={({ target }) => {
          // Read before the reset below, which empties `target.files`. The input takes one file at
          // a time, and without a file nothing is uploaded.
          const file = target.files?.[0];
          if (file) upload(file);
          // So that the same file can be chosen again.
          target.value = "";
        }}
      />
      <Button icon={<Upload size={16} />} busy={isUploading} onClick={() => picker.current?.click()}>
        上传附件
      </Button>
      <VoiceRecorderButton upload={upload} />
    </>
  );

  // Both the loading sign and the hint need an empty list, so a reload leaves attachments that are
  // already listed in place.
  return (
    <NoteSidePanel title="附件" close={close} tools={tools}>
      {list.length === 0 && isLoading && <LoadingState />}
      {list.length === 0 && !isLoading && (
        <p className="px-6 py-12 text-center text-faint text-sm">
          上传或录制资料；支持 PDF、Office、图片、音频、文本和 ZIP，资料会随笔记安全保存。
        </p>
      )}
      <ul>
        {list.map((attachment) => {
          // The size is shown in whole KB and never below 1: 300 bytes round to 0 and read 1 KB,
          // while 2600 bytes are 2.54 and read 3 KB.
          const { id, original_name: name, size } = attachment;
          return (
            <li key={id} className="flex items-center gap-1 rounded-md pl-2 hover:bg-hover">
              <Paperclip size={16} className="shrink-0 text-faint" />
              <button
                type="button"
                title={`预览 ${name}`}
                onClick={() => preview(attachment)}
                className="h-11 min-w-0 flex-1 truncate px-1 text-left text-sm"
              >
                {name}
              </button>
              <span className="shrink-0 text-faint text-xs">{Math.max(1, Math.round(size / 1024))} KB</span>
              <IconButton label={`下载附件${name}`} onClick={() => download(attachment)}>
                <Download size={16} />
              </IconButton>
              <IconButton label={`删除附件${name}`} onClick={() => remove(attachment)}>
                <Trash2 size={16} />
              </IconButton>
            </li>
          );
        })}
      </ul>
    </NoteSidePanel>
  );
}
