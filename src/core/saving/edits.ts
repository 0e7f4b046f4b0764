import { groupBy } from "common/groupBy";
import { isSameJson } from "../keep-known";
import { fingerprint } from "./fingerprint";

/** What somebody has changed in a form, and what stood in these fields when they began. */
export interface Edits<Form> {
  typed: Partial<Form>;
  before: Partial<Form>;
}

/**
 * What a question calls each field of a form. Those of one name make sense only together: a date with its time. Of a
 * field without a name, such as a colour, the last choice counts.
 */
export type FieldNames<Form> = Record<keyof Form, string | null>;

/** The fields that a question can be about, by the name that it gives them. */
export type FormParts<Form> = Record<string, Fields<Form>>;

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

export function partsOf<Form extends object>(names: Partial<FieldNames<Form>>): FormParts<Form> {
  const named = keysOf(names).filter((field) => names[field]);
  return Object.fromEntries(groupBy(named, (field) => names[field]));
}

export const dropEdits = <Form extends object>(
  { typed, before }: Edits<Form>,
  fields: Fields<Form>,
): Edits<Form> => ({ typed: without(fields, typed), before: without(fields, before) });

/**
 * `known` is the newest record. A field that is back at what stands there is no longer edited, and follows it again,
 * unless the server may hold something else by now.
 */
export function withChange<Form extends object>(
  edits: Edits<Form>,
  known: Form,
  change: Partial<Form>,
  parts: FormParts<Form>,
  isKnownForSure = true,
): Edits<Form> {
  const form = { ...known, ...edits.typed, ...change };
  let next = edits;
  for (const fields of groupsOf(change, parts))
    next =
      isKnownForSure && isSameIn(fields, form, known)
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

/** What is left to save of the `touched` fields once `sent` was stored, which has made the record `known`. */
export function typedSince<Form extends object>(
  touched: Partial<Form>,
  sent: Form,
  form: Form,
  known: Form,
  parts: FormParts<Form>,
): Edits<Form> {
  const isLeft = (fields: Fields<Form>) => ![sent, known].some((stored) => isSameIn(fields, form, stored));
  const left = [...groupsOf(touched, parts)].filter(isLeft).flat();
  return { typed: only(left, form), before: only(left, known) };
}

/** The server takes the blanks off the ends of some texts. */
const trimmed = <Form>(fields: Fields<Form>, form: Partial<Form>) =>
  fields.map((field) => {
    const value = form[field];
    return typeof value === "string" ? value.trim() : value;
  });

/** Of what each part holds: what was sent without an answer is recognised by them when the server has it after all. */
export const partFingerprints = <Form extends object>(form: Partial<Form>, parts: FormParts<Form>) =>
  Object.entries(parts).map(([name, fields]) => fingerprint(JSON.stringify([name, trimmed(fields, form)])));

/** The names of the parts that were changed here and, since that began, also elsewhere. `sent` has fingerprints. */
export const partsChangedTwice = <Form extends object>(
  { typed, before }: Edits<Form>,
  known: Form,
  parts: FormParts<Form>,
  sent: string[],
) =>
  Object.keys(parts).filter((name) => {
    const fields = parts[name] ?? [];
    return (
      fields.some((field) => field in typed) &&
      !isSameIn(fields, known, before) &&
      !partFingerprints(known, { [name]: fields }).some((own) => sent.includes(own)) &&
      !isSameJson(trimmed(fields, known), trimmed(fields, typed))
    );
  });
