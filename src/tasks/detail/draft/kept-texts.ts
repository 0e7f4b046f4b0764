import { isRecord } from "common/json";
import type { BrowserStore } from "@/core/storage";

/** The fields that hold somebody's own words, of which none may ever be lost. */
export const TEXT_FIELDS = ["title", "description"] as const;
export type Texts = Record<(typeof TEXT_FIELDS)[number], string>;

/** What only this browser has of a record. */
interface KeptTexts {
  typed: Texts;
  /** What the typing started from, and what was on its way. Either tells an own save from a foreign one. */
  saved: Texts;
  sent?: Texts;
}

export const textsOf = ({ title, description }: Texts): Texts => ({ title, description });

const isKeptTexts = (value: unknown): value is KeptTexts =>
  isRecord(value) && [value.typed, value.saved].every(isRecord);

/** Where the unsaved texts of a record outlast its page. */
export interface TextsPlace {
  store: BrowserStore;
  key: string;
}

export const readKeptTexts = (place: TextsPlace) => place.store.readJson(place.key, isKeptTexts);

export const keepTexts = (place: TextsPlace, texts: KeptTexts | null) =>
  place.store.writeJson(place.key, texts);
