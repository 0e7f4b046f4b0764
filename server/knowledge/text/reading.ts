/** What the server and its reading process say to each other. */

export type Format = "pdf" | "docx" | "html";

export interface Reading {
  text: string;
  title?: string;
  /** What the text lacks. */
  warning?: string;
}

/** Shorter texts of web pages are often a notice in place of the article. */
export const SHORTEST_ARTICLE = 200;

/** Says in Chinese why there is no text. */
export class Unreadable extends Error {}

export type Reader = (bytes: Buffer) => Promise<Reading> | Reading;

export type Report = "ready" | Reading | { failure: string };
