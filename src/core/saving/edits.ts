import { isSameJson } from "../keep-known";

/** What somebody has changed in a form, and what stood in these fields when they began. */
export interface Edits<Form> {
  typed: Partial<Form>;
  before: Partial<Form>;
}

/**
 * The fields of a form that a question can be about, by the name that it gives them. Those under one name make sense
 * only together: a date with its time. Of a field that stands under none, such as a colour, the last choice counts.
 */
export type FormParts<Form> = Record<string, readonly (keyof Form)[]>;

export const NO_EDITS = { typed: {}, before: {} };

type Fields<Form> = readonly (keyof Form)[];

const keysOf = <Form extends object>(fields: Partial<Form>) => Object.keys(fields) as (keyof Form)[];

const isSameIn = <Form>(fields: Fields<Form>, a: Partial<Form>, b: Partial<Form>) =>
  fields.every((field) => isSameJson(a[field], b[field]));

const only = <Form>(fields: Fields<Form>, form: Partial<Form>) =>
  Object.fromEntries(fields.map((field) => [field, form[field]])) as Partial<Form>;

const without = <Form extends object>(fields: Fields<Form>, form: Partial<Form>) =>
  only(
    keysOf(form).filter((field) => !fields.includes(field)),
    form,
  );

/** The given fields, each with those that go together with it. */
const groupsOf = <Form extends object>(fields: Partial<Form>, parts: FormParts<Form>) =>
  new Set(
    keysOf(fields).map(
      (field): Fields<Form> => Object.values(parts).find((part) => part.includes(field)) ?? [field],
    ),
  );

export const dropEdits = <Form extends object>(
  { typed, before }: Edits<Form>,
  fields: Fields<Form>,
): Edits<Form> => ({ typed: without(fields, typed), before: without(fields, before) });

/** `known` is the newest record. A field that is back at what stands there is no longer edited, and follows it again. */
export function withChange<Form extends object>(
  edits: Edits<Form>,
  known: Form,
  change: Partial<Form>,
  parts: FormParts<Form>,
): Edits<Form> {
  const form = { ...known, ...edits.typed, ...change };
  let next = edits;
  for (const fields of groupsOf(change, parts))
    next = isSameIn(fields, form, known)
      ? dropEdits(next, fields)
      : {
          typed: { ...next.typed, ...only(fields, form) },
          before: { ...only(fields, known), ...next.before },
        };
  return next;
}

/** What is left to save once the record has become `known`. */
export function stillUnsaved<Form extends object>(
  edits: Edits<Form>,
  known: Form,
  parts: FormParts<Form>,
): Edits<Form> {
  const saved = [...groupsOf(edits.typed, parts)].filter((fields) => isSameIn(fields, edits.typed, known));
  return saved.length > 0 ? dropEdits(edits, saved.flat()) : edits;
}

/** The server takes the blanks off the ends of some texts. */
const trimmed = <Form>(fields: Fields<Form>, form: Partial<Form>) =>
  fields.map((field) => {
    const value = form[field];
    return typeof value === "string" ? value.trim() : value;
  });

/** The names of the parts that were changed here and, since that began, also elsewhere. */
export const partsChangedTwice = <Form extends object>(
  { typed, before }: Edits<Form>,
  known: Form,
  parts: FormParts<Form>,
) =>
  Object.keys(parts).filter((name) => {
    const fields = parts[name] ?? [];
    return (
      fields.some((field) => field in typed) &&
      !isSameIn(fields, known, before) &&
      !isSameJson(trimmed(fields, known), trimmed(fields, typed))
    );
  });
