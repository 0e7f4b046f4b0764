/*
 * Turns chosen files into base64 records for sending, and the base64 attachments of a draft back
 * into files. Results are remembered per File object: the asynchronous path fills that memory, and
 * the synchronous one only looks things up in it.
 */
import type { MailDraft, SerializedAttachment } from "common/webmail";
import { readAsDataUrl } from "@/core/format/readAsDataUrl";

const read = new WeakMap<File, SerializedAttachment>();

async function serialize(file: File) {
  const address = await readAsDataUrl(file);
  const { name, type, size, lastModified } = file;
  // The payload of a data URL follows its first comma: "data:text/plain;base64,aGk=" gives "aGk=".
  const comma = address.indexOf(",");
  const serialized = { name, type, size, lastModified, base64: comma < 0 ? "" : address.slice(comma + 1) };
  read.set(file, serialized);
  return serialized;
}

export const serializeAttachments = (files: File[]) =>
  Promise.all(files.map((file) => read.get(file) ?? serialize(file)));

/** For a page that is leaving and can wait for nothing. Undefined while one of the files has not been read. */
export function serializedAlready(files: File[]) {
  const known = files.flatMap((file) => read.get(file) ?? []);
  return known.length === files.length ? known : undefined;
}

export const filesOfDraft = ({ attachments }: MailDraft) =>
  attachments.flatMap(({ filename, mimeType, body }) => {
    try {
      // atob gives one character per byte, so every code fits the array. It throws on malformed
      // base64, which drops that one file and keeps the others.
      const text = atob(body);
      const bytes = new Uint8Array(text.length);
      for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
      return [new File([bytes], filename, { type: mimeType })];
    } catch (error) {
      console.error("Failed to restore attachment", filename, error);
      return [];
    }
  });
