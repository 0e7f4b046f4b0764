import type { MailAttachment } from "common/webmail";
import { toast } from "sonner";
import { downloadBlob } from "@/core/format";

/** What a browser shows without running anything. Any other type could run script in the client's own origin. */
const HARMLESS_TYPE =
  /^(image\/(png|jpe?g|gif|webp|avif|bmp)|application\/pdf|text\/plain|(audio|video)\/[a-z\d.-]+)$/i;

export const canOpenInWindow = (mimeType: string) => HARMLESS_TYPE.test(mimeType);

export function bytesOf({ body, size }: Pick<MailAttachment, "body" | "size">) {
  if (!body && size !== 0) throw new Error("Attachment data not found");
  const text = atob(body);
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index += 1) bytes[index] = text.charCodeAt(index);
  return bytes;
}

export function downloadAttachment(attachment: MailAttachment) {
  try {
    // Without the sender's type: the address lives on for a moment, and must show no page.
    downloadBlob(new Blob([bytesOf(attachment)], { type: "application/octet-stream" }), attachment.filename);
  } catch (error) {
    console.error("Error downloading attachment:", error);
    toast.error("Failed to download attachment");
  }
}

/** A text file does not say how it is encoded, and a browser would take Chinese for Latin letters. */
function textTypeOf(bytes: Uint8Array) {
  const isUtf8 = !new TextDecoder().decode(bytes).includes("\uFFFD");
  return `text/plain;charset=${isUtf8 ? "utf-8" : "gb18030"}`;
}

export function openAttachmentWindow(attachment: MailAttachment) {
  if (!canOpenInWindow(attachment.mimeType)) return downloadAttachment(attachment);
  try {
    const bytes = bytesOf(attachment);
    const type = attachment.mimeType.toLowerCase() === "text/plain" ? textTypeOf(bytes) : attachment.mimeType;
    const address = URL.createObjectURL(new Blob([bytes], { type }));
    const place = `width=800,height=600,left=${(screen.width - 800) / 2},top=${(screen.height - 600) / 2}`;
    const parts = "resizable=yes,scrollbars=yes,status=no,location=no,menubar=no";
    window.open(address, "attachment-viewer", `${place},${parts}`)?.focus();
    setTimeout(() => URL.revokeObjectURL(address), 1000);
  } catch (error) {
    console.error("Error opening attachment:", error);
    toast.error("Failed to open attachment");
  }
}
