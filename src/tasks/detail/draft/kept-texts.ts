/** The fields that hold somebody's own words, of which none may ever be lost. */
export const TEXT_FIELDS = ["title", "description"] as const;
export type Texts = Record<(typeof TEXT_FIELDS)[number], string>;

/** What only this window has of a record. It outlasts a reload, and the tasks page being left. */
export interface KeptTexts {
  typed: Texts;
  /** What the typing started from, and what was on its way. Either tells an own save from a foreign one. */
  saved: Texts;
  sent?: Texts;
  setAside: Partial<Texts>;
}

export const textsOf = ({ title, description }: Texts): Texts => ({ title, description });

export function readKeptTexts(key: string): KeptTexts | null {
  try {
    return JSON.parse(sessionStorage.getItem(key) ?? "null");
  } catch {
    return null;
  }
}

export function keepTexts(key: string, texts: KeptTexts | null) {
  try {
    if (texts) sessionStorage.setItem(key, JSON.stringify(texts));
    else sessionStorage.removeItem(key);
  } catch {
    // A full storage must not stop the typing.
  }
}

/** Two versions of a field as one. */
export const joinTexts = (field: keyof Texts, ...texts: (string | undefined)[]) =>
  texts.filter(Boolean).join(field === "title" ? " / " : "\n\n");
