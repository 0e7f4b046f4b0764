/*
 * Shows one attachment in a modal, with download and close buttons above it. What to show comes
 * prepared in `attachments.shown`: its `kind` picks the element in `Content`, and its `url` is the
 * source. The header and the fallback for files that cannot be embedded share one download
 * callback.
 */
import { Download, FileQuestionMark, X } from "lucide-react";
import { Button, EmptyState, IconButton, LAYERS, Modal } from "@/core/ui";
import type { AttachmentPreview } from "./previewOf";
import type { NoteAttachments } from "./useNoteAttachments";

/** Draws nothing while no attachment is being looked at. */
export function CloudNoteAttachmentPreview({ attachments }: { attachments: NoteAttachments }) {
  // Nothing here releases `shown.url`; the modal and the close button both end the preview through
  // `closePreview`.
  const { shown, closePreview } = attachments;
  if (!shown) return null;
  const name = shown.attachment.original_name;
  // Hands over the attachment, not `url`, whose content `previewOf` may have given another type
  // for display.
  const download = () => attachments.download(shown.attachment);

  return (
    <Modal
      aria-label={name}
      onClose={closePreview}
      layer={LAYERS.palette}
      overlayClassName="items-center justify-center p-3 md:p-8"
      className="max-h-full w-full max-w-4xl overflow-hidden rounded-xl bg-raised shadow-floating"
    >
      <header className="flex shrink-0 items-center gap-1 border-line border-b py-2 pr-2 pl-4">
        <h2 className="min-w-0 flex-1 truncate font-semibold">{name}</h2>
        <IconButton label="下载附件" onClick={download}>
          <Download size={18} />
        </IconButton>
        <IconButton label="关闭附件预览" onClick={closePreview}>
          <X size={18} />
        </IconButton>
      </header>
      <div className="flex min-h-40 items-center justify-center overflow-auto">
        <Content preview={shown} download={download} />
      </div>
    </Modal>
  );
}

/**
 * Covers each kind that `previewOf` can give, so there is no default; a new kind needs a case
 * here.
 */
function Content({ preview, download }: { preview: AttachmentPreview; download(): void }) {
  const { kind, url, attachment } = preview;
  const name = attachment.original_name;
  switch (kind) {
    // An SVG comes here too, as a data address. Inside an `img` its scripts do not run, so it
    // should not move to a frame.
    case "image":
      return <img src={url} alt={name} className="max-h-[75dvh] max-w-full object-contain" />;
    case "audio":
      // biome-ignore lint/a11y/useMediaCaption: the user's own recording has none
      return <audio src={url} controls className="mx-4 w-full max-w-lg" />;
    case "video":
      // biome-ignore lint/a11y/useMediaCaption: the user's own file has none
      return <video src={url} controls className="max-h-[75dvh] max-w-full" />;
    // `previewOf` gives this kind to the exact type `application/pdf` and types the content
    // accordingly, so the frame is not handed HTML.
    case "pdf":
      // A sandbox would switch off the browser's own viewer.
      return <iframe src={url} title={name} className="h-[75dvh] w-full" />;
    // Takes whatever type begins with `text/`, retyped as `text/plain`: an HTML file shows its
    // source instead of being drawn as a page.
    case "text":
      return <iframe src={url} title={name} sandbox="" className="h-[75dvh] w-full" />;
    // Also the end for image, audio and video types that contain `xml`, apart from SVG. Nothing is
    // embedded, and the file can still be downloaded.
    case "other":
      return (
        <EmptyState
          icon={<FileQuestionMark size={28} strokeWidth={1.5} />}
          title="此文件格式暂不支持内嵌预览。"
          action={<Button onClick={download}>下载后打开</Button>}
        />
      );
  }
}
