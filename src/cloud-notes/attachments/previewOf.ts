import type { CloudNoteAttachment } from "common/cloud-notes";
import { readAsDataUrl } from "@/core/format";

export interface AttachmentPreview {
  attachment: CloudNoteAttachment;
  kind: "image" | "audio" | "video" | "pdf" | "text" | "other";
  /** To be released when the preview ends. */
  url: string;
}

/** Older Chinese text files are not UTF-8. */
async function asPlainText(file: Blob) {
  const text = await file.text();
  const charset = text.includes("\ufffd") && !text.match(/\p{Script=Han}{4}/u) ? "gb18030" : "utf-8";
  return new Blob([file], { type: `text/plain;charset=${charset}` });
}

/** An object address is part of our origin, so it never gets a type that a browser would run. */
export async function previewOf(record: CloudNoteAttachment, file: Blob): Promise<AttachmentPreview> {
  const attachment = { ...record, mime_type: record.mime_type || file.type || null };
  const [type = ""] = (attachment.mime_type ?? "").toLowerCase().split(";");
  const [family] = type.split("/");
  const typed = (as: string) => new Blob([file], { type: as });
  const showing = (kind: AttachmentPreview["kind"], content: Blob) => ({
    attachment,
    kind,
    url: URL.createObjectURL(content),
  });

  if (type === "image/svg+xml") return { attachment, kind: "image", url: await readAsDataUrl(typed(type)) };
  if (type === "application/pdf") return showing("pdf", typed(type));
  if (family === "text") return showing("text", await asPlainText(file));
  const isMedia = (family === "image" || family === "audio" || family === "video") && !type.includes("xml");
  return isMedia ? showing(family, typed(type)) : showing("other", typed("application/octet-stream"));
}
