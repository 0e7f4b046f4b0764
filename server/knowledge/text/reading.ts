/** What the server and its reading process say to each other. */

export type Format = "pdf" | "docx" | "html";

export interface Reading {
  text: string;
  title?: string;
  /** What the text lacks. */
  warning?: string;
}

/** Says in Chinese why there is no text. */
export class Unreadable extends Error {}

export type Reader = (bytes: Buffer) => Promise<Reading> | Reading;

export type Report = "ready" | Reading | { failure: string };
