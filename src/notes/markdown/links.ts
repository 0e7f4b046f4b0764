import { noteImageUrl } from "@/core/api";
import { safeNoteUrl } from "@/core/markdown/addresses";

// The lengths are bounded, or half-open Markdown would take quadratic time.

/** "[[note:id|label]]" */
export const NOTE_LINK = /\[\[note:(\d+)(?:\|([^\]]{1,500}))?\]\]/g;

/** An address holds brackets only in pairs. */
const ADDRESS = String.raw`\(((?:[^\s()\uFDD0]|\([^\s()\uFDD0]*\)){1,2000})\)`;

/** "![alt](address)" */
export const NOTE_IMAGE = new RegExp(String.raw`!\[([^\]]{0,500})\]${ADDRESS}`, "g");

/** "[label](address)" */
export const TEXT_LINK = new RegExp(String.raw`\[((?:[^[\]\n]|\[[^[\]\n]*\]){1,500})\]${ADDRESS}`, "g");

/** From where a file is shown that was uploaded under this name. */
const uploadedFileUrl = (address: string) => {
  const fileName = /^\/(?:uploads|api\/notes\/images)\/([\w.-]+)$/.exec(address)?.[1];
  return fileName && noteImageUrl(`/api/notes/images/${fileName}`);
};

/** Where a link of a note leads; empty when it may lead nowhere. */
export const safeNoteLinkUrl = (address: string) =>
  uploadedFileUrl(address) ?? (address.startsWith("/") ? "" : safeNoteUrl(address));

/** The address that an image of a note is loaded from; empty when it may not be shown. */
export function safeNoteImageUrl(address: string): string {
  const trimmed = address.trim();
  const uploaded = uploadedFileUrl(trimmed);
  if (uploaded) return uploaded;
  if (!URL.canParse(trimmed)) return "";
  const { protocol, href } = new URL(trimmed);
  return protocol === "http:" || protocol === "https:" ? href : "";
}

export interface NoteImage {
  url: string;
  alt: string;
}

/** The images of a note that may be shown, in their order. */
export function noteImages(text: string): NoteImage[] {
  return [...text.matchAll(NOTE_IMAGE)]
    .map(([, alt = "", address = ""]) => ({ url: safeNoteImageUrl(address), alt }))
    .filter(({ url }) => url);
}
