import { isRecord } from "common/json";
import { sessionStore } from "@/core/storage";

/** The fields that hold somebody's own words, of which none may ever be lost. */
export const TEXT_FIELDS = ["title", "description"] as const;
export type Texts = Record<(typeof TEXT_FIELDS)[number], string>;

/** What only this window has of a record. It outlasts a reload, and the tasks page being left. */
interface KeptTexts {
  typed: Texts;
  /** What the typing started from, and what was on its way. Either tells an own save from a foreign one. */
  saved: Texts;
  sent?: Texts;
}

export const textsOf = ({ title, description }: Texts): Texts => ({ title, description });

const isKeptTexts = (value: unknown): value is KeptTexts =>
  isRecord(value) && [value.typed, value.saved].every(isRecord);

export const readKeptTexts = (key: string) => sessionStore.readJson(key, isKeptTexts);

export const keepTexts = (key: string, texts: KeptTexts | null) => sessionStore.writeJson(key, texts);
