import type { MailAttachment } from "common/webmail";
import { toast } from "sonner";
import { downloadBlob } from "@/core/format";
import { fetchFile } from "../../../core/rpc/files";

/** What a browser shows without running anything. Any other type could run script in the client's own origin. */
const HARMLESS_TYPE =
  /^(image\/(png|jpe?g|gif|webp|avif|bmp)|application\/pdf|text\/plain|(audio|video)\/[a-z\d.-]+)$/i;

export const canOpenInWindow = (mimeType: string) => HARMLESS_TYPE.test(mimeType);

export const fetchAttachment = ({ attachmentId }: Pick<MailAttachment, "attachmentId">) =>
  fetchFile(`files/${attachmentId}`);

export async function downloadAttachment(attachment: MailAttachment) {
  try {
    // Without the sender's type: the address lives on for a moment, and must show no page.
    const bytes = (await fetchAttachment(attachment)).slice(undefined, undefined, "application/octet-stream");
    downloadBlob(bytes, attachment.filename);
  } catch (error) {
    console.error("Error downloading attachment:", error);
    toast.error("Failed to download attachment");
  }
}

/** A text file does not say how it is encoded, and a browser would take Chinese for Latin letters. */
async function textTypeOf(text: Blob) {
  const isUtf8 = !(await text.text()).includes("\uFFFD");
  return `text/plain;charset=${isUtf8 ? "utf-8" : "gb18030"}`;
}

export async function openAttachmentWindow(attachment: MailAttachment) {
  const { mimeType, filename } = attachment;
  if (!canOpenInWindow(mimeType)) return downloadAttachment(attachment);
  const place = `width=800,height=600,left=${(screen.width - 800) / 2},top=${(screen.height - 600) / 2}`;
  const parts = "resizable=yes,scrollbars=yes,status=no,location=no,menubar=no";
  // At once: a browser lets a click open a window, and not what comes long after it.
  const viewer = window.open("", "attachment-viewer", `${place},${parts}`);
  if (!viewer) return;
  viewer.focus();
  try {
    viewer.document.body.textContent = `${filename}…`;
    const bytes = await fetchAttachment(attachment);
    const type = mimeType.toLowerCase() === "text/plain" ? await textTypeOf(bytes) : mimeType;
    const address = URL.createObjectURL(bytes.slice(undefined, undefined, type));
    viewer.location.replace(address);
    setTimeout(() => URL.revokeObjectURL(address), 1000);
  } catch (error) {
    viewer.close();
    console.error("Error opening attachment:", error);
    toast.error("Failed to open attachment");
  }
}
