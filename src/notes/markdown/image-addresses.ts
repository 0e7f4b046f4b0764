import { noteImageUrl } from "@/core/api";

/** From where a file is shown that was uploaded under this name. */
export const uploadedFileUrl = (fileName: string) => noteImageUrl(`/api/notes/images/${fileName}`);

/** The address that an image of a note is loaded from; empty when it may not be shown. */
export function safeNoteImageUrl(address: string): string {
  const trimmed = address.trim();
  const fileName = /^\/(?:uploads|api\/notes\/images)\/([\w.-]+)$/.exec(trimmed)?.[1];
  if (fileName) return uploadedFileUrl(fileName);
  if (!URL.canParse(trimmed)) return "";
  const { protocol, href } = new URL(trimmed);
  return protocol === "http:" || protocol === "https:" ? href : "";
}

export interface NoteImage {
  url: string;
  alt: string;
}

/** "![alt](address)". The lengths are bounded, or half-open Markdown would take quadratic time. */
export const NOTE_IMAGE = /!\[([^\]]{0,500})\]\(([^)\s\uFDD0]{1,2000})\)/g;

/** The images of a note that may be shown, in their order. */
export function noteImages(text: string): NoteImage[] {
  return [...text.matchAll(NOTE_IMAGE)]
    .map(([, alt = "", address = ""]) => ({ url: safeNoteImageUrl(address), alt }))
    .filter(({ url }) => url);
}
