/*
 * Fetches attachments one after another, packs them into one zip and hands that to the browser as
 * a download. A file that fails is left out and named in a toast, while the rest are still packed;
 * only when none arrives does the packing throw, and the click handler turns that into a toast of
 * its own.
 */
import type { MailAttachment } from "common/webmail";
import { toast } from "sonner";
import { downloadBlob } from "@/core/format";
import { packArchive } from "@/core/format/packArchive";
import { fetchAttachment } from "./attachment-files";

/**
 * No sender's name may lead out of the folder that the archive is unpacked in, or overwrite another entry. Windows
 * unpacks no archive that has one of the other signs in a name.
 */
function entryName(filename: string, taken: Set<string>) {
  // "a/b.txt" becomes "a_b.txt". A name that is empty or made of dots only, such as "..", becomes
  // "attachment".
  const plain = filename.replace(/[\\/<>:"|?*]/g, "_").replace(/^\.*$/, "attachment");
  let name = plain;
  for (let number = 2; taken.has(name.toLowerCase()); number += 1) {
    // Starts from `plain` each time, so that numbers do not pile up: a second "a.txt" becomes "a
    // (2).txt", a third "a (3).txt", and a second "README" becomes "README (2)".
    name = plain.replace(/(\.[^.]*)?$/, ` (${number})$1`);
  }
  // Kept in lower case, since "A.txt" and "a.txt" are one file on a disk that ignores case.
  taken.add(name.toLowerCase());
  return name;
}

type ZippedFile = Pick<MailAttachment, "filename" | "attachmentId">;

export async function zipAttachments(attachments: ZippedFile[]) {
  const { default: JSZip } = await import("jszip");
  const archive = new JSZip();
  const taken = new Set<string>();
  const missing: string[] = [];
  for (const attachment of attachments) {
    try {
      const bytes = await fetchAttachment(attachment);
      // The name is taken only after the fetch has succeeded, so a missing file uses up no number.
      archive.file(entryName(attachment.filename, taken), bytes, { unixPermissions: 0o644 });
    } catch (error) {
      console.error(`Error adding ${attachment.filename} to zip:`, error);
      missing.push(attachment.filename);
    }
  }
  // An empty list ends here as well, since 0 equals 0; `downloadAttachmentsZip` returns before
  // that.
  if (missing.length === attachments.length) throw new Error("No attachment could be fetched");
  if (missing.length > 0)
    toast.error("Some attachments are missing from the archive", {
      description: missing.join(", "),
      duration: 10_000,
    });
  return packArchive(archive, { platform: "UNIX", compressionOptions: { level: 9 } });
}

export const downloadAttachmentsZip = (name: string, attachments: MailAttachment[]) => async () => {
  if (attachments.length === 0) return;
  try {
    downloadBlob(await zipAttachments(attachments), `attachments-${name}.zip`);
  } catch (error) {
    console.error("Error generating zip file:", error);
    toast.error("Failed to download attachment");
  }
};
