import { isRecord } from "common/json";
import { localStore } from "@/core/storage";
import type { KeyOf } from "./bundle";
import { english } from "./en";
import { chinese } from "./zh";

const LOCALE_KEY = "ferrow-locale";
const CHINESE = "zh_CN";

export const getLocale = () => localStore.read(LOCALE_KEY) || CHINESE;

/** Loads the page again, since some titles are worded once. */
export function setLocale(locale: string | undefined) {
  if (!locale || locale === getLocale()) return;
  localStore.write(LOCALE_KEY, locale);
  // Without a storage the page would come back in the old locale, and reload for ever.
  if (getLocale() === locale) location.reload();
}

type Blanks = Record<string, string | number | null | undefined>;

const entryAt = (bundle: unknown, key: string) =>
  key.split(".").reduce((group, name) => (isRecord(group) ? group[name] : undefined), bundle);

function pluralCategory(locale: string, count: number) {
  try {
    return new Intl.PluralRules(locale.replace("_", "-")).select(count);
  } catch {
    return "other";
  }
}

function pluralText(entry: unknown, locale: string, count: number) {
  const match: Record<string, string> | undefined = Array.isArray(entry) ? entry[0]?.match : undefined;
  const selectors = [count, pluralCategory(locale, count), "other"];
  const text = selectors.map((selector) => match?.[`countPlural=${selector}`]).find(Boolean);
  return text?.replaceAll("#", String(count));
}

/** For a key that is computed. One that no table has gives its last segment. */
export function translate(key: string, blanks: Blanks = {}): string {
  const locale = getLocale();
  const override = (globalThis as { __FERROW_LOCALE_MESSAGES?: object }).__FERROW_LOCALE_MESSAGES;
  const bundle = override ?? (locale === CHINESE ? chinese : english);
  const entry = entryAt(bundle, key) ?? entryAt(english, key) ?? key.split(".").at(-1);
  const template = typeof entry === "string" ? entry : pluralText(entry, locale, Number(blanks.count) || 0);
  return (template ?? key).replace(/\{(\w+)\}/g, (_, name: string) => String(blanks[name] ?? ""));
}

export type MessageKey = KeyOf<typeof english>;

/** `messages["common.mail.selected"]({ count: 3 })` */
export const messages = new Proxy({} as Record<MessageKey, (blanks?: Blanks) => string>, {
  get: (_, key) => (blanks?: Blanks) => translate(String(key), blanks),
});

type NameUnder<Group extends string, Key> = Key extends `${Group}.${infer Name}` ? Name : never;

/** For a piece whose texts stand in one group: `textsUnder("common.mail")("selected", { count: 3 })` */
export const textsUnder =
  <Group extends string>(group: Group) =>
  (name: NameUnder<Group, MessageKey>, blanks?: Blanks) =>
    translate(`${group}.${name}`, blanks);
