/*
 * Draws attachments as buttons in two lists, each of which shows nothing for an empty array. In
 * the thread's list a click downloads the file; under a single message it opens the file in a
 * window, and a second button beside it downloads. Every button gets its `isLoading` and `onClick`
 * from its own busy state, so a slow file marks only the button that was pressed.
 */
import type { MailAttachment } from "common/webmail";
import { Download, File, FileImage, FileText, FileType, PenTool } from "lucide-react";
import { useState } from "react";
import { Button, IconButton } from "../../../core/kit/Button";
import { formatMegabytes } from "../../../core/text/sizes";
import { downloadAttachment, openAttachmentWindow } from "./attachment-files";

/**
 * Goes by the name alone, not by the MIME type. "Plan.v2.PDF" gives "pdf"; a name without a dot is
 * taken whole, as `lastIndexOf` gives -1 and the slice then starts at 0, so "README" ends at the
 * plain file icon.
 */
function fileTypeIcon(filename: string) {
  const extension = filename.slice(filename.lastIndexOf(".") + 1).toLowerCase();
  if (extension === "pdf") return <FileText className="text-danger" />;
  if (/^(jpe?g|png|gif|webp)$/.test(extension)) return <FileImage className="text-success" />;
  if (extension === "docx") return <FileType className="text-accent" />;
  return extension === "fig" ? <PenTool className="text-warning" /> : <File className="text-violet" />;
}

interface FileButtonProps {
  attachment: MailAttachment;
  /**
   * The promise must settle when the work is over, because the button stays busy until then.
   */
  onClick(attachment: MailAttachment): Promise<void>;
}

/** On a slow line a large file takes its time. */
function useBusy(act: () => Promise<void>) {
  const [isLoading, setIsLoading] = useState(false);
  const onClick = () => {
    setIsLoading(true);
    // `act` runs within the click itself, which `openAttachmentWindow` needs to be allowed its
    // window. `finally` ends the busy state after a failure too, but passes a rejection on, so an
    // act should report its own errors, as both acts used here do for a failed fetch.
    act().finally(() => setIsLoading(false));
  };
  return { isLoading, onClick };
}

const FileButton = ({ attachment, onClick }: FileButtonProps) => (
  <Button
    variant="secondary"
    size="xs"
    title={attachment.filename}
    className="min-w-0 shrink px-2.5 font-normal"
    {...useBusy(() => onClick(attachment))}
  >
    {fileTypeIcon(attachment.filename)}
    <span className="max-w-50 truncate">{attachment.filename}</span>
    <span className="text-muted text-xs empty:hidden">{formatMegabytes(attachment.size)}</span>
  </Button>
);

const DownloadButton = ({ attachment }: { attachment: MailAttachment }) => (
  <IconButton label={`Download ${attachment.filename}`} {...useBusy(() => downloadAttachment(attachment))}>
    <Download />
  </IconButton>
);

export const ThreadAttachmentsList = ({ attachments }: { attachments: MailAttachment[] }) =>
  attachments.length > 0 && (
    <section aria-label="Thread Attachments">
      <h3 className="mb-1.5 font-medium text-muted text-sm">
        Thread Attachments <span className="text-faint">[{attachments.length}]</span>
      </h3>
      <div className="flex flex-wrap gap-2">
        {attachments.map((attachment) => (
          <FileButton key={attachment.attachmentId} attachment={attachment} onClick={downloadAttachment} />
        ))}
      </div>
    </section>
  );

export const MessageAttachments = ({ attachments }: { attachments: MailAttachment[] }) =>
  attachments.length > 0 && (
    <ul className="mt-4 flex flex-wrap gap-2">
      {attachments.map((attachment) => (
        <li key={attachment.attachmentId} className="flex max-w-full gap-0.5">
          <FileButton attachment={attachment} onClick={openAttachmentWindow} />
          <DownloadButton attachment={attachment} />
        </li>
      ))}
    </ul>
  );
