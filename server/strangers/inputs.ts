/*
 * Turns a zod schema into example inputs and a list of the places in them where a value can go.
 * `shapeOf` gives the JSON Schema that `samplesOf` and `fieldsOf` walk down, while `withValue`,
 * `valueAt` and `placesOf` work on the inputs themselves. Places name an array's items by 0,
 * whichever item is meant.
 */
import { isRecord } from "common/json";
import { z } from "zod";
import { DEMO_DOMAIN } from "../mail";

type Shape = z.core.JSONSchema.JSONSchema;

/** The way to a value in an input: ["body", "notes", 0, "id"]. */
export type Place = (string | number)[];

export interface Field {
  place: Place;
  shape: Shape;
  isRequired: boolean;
}

export const shapeOf = (schema: z.ZodType): Shape =>
  z.toJSONSchema(schema, { io: "input", unrepresentable: "any" });

/**
 * A shape without a choice counts as its own single choice. Null is dropped, so a nullable string
 * is treated as a string.
 */
export const choicesOf = (shape: Shape) =>
  (shape.anyOf ?? shape.oneOf ?? [shape]).filter(({ type }) => type !== "null");
const partsOf = (shape: Shape) => Object.entries(shape.properties ?? {}) as [string, Shape][];

function textFor(name: string, { format }: Shape) {
  if (format === "date-time" || name.endsWith("_time")) return "2030-01-01T00:00:00Z";
  if (format === "date" || /date$|^today$/.test(name)) return "2026-05-04";
  if (name === "api_base") return "https://models.example.com/v1";
  if (/host$/.test(name)) return DEMO_DOMAIN;
  return name === "email" ? `someone@${DEMO_DOMAIN}` : "plain_text";
}

/** The least that fits a shape, once for each word of a choice that must be made. */
export function samplesOf(whole: Shape, name = ""): unknown[] {
  return choicesOf(whole).flatMap((shape): unknown[] => {
    if (shape.enum || "const" in shape) return shape.enum ?? [shape.const];
    if (shape.type === "string") return [textFor(name, shape)];
    if (shape.type === "boolean") return [false];
    // A minimum of 5 gives 5, while 0 or none gives 1.
    if (shape.type === "integer" || shape.type === "number") return [Math.max(shape.minimum ?? 1, 1)];
    if (shape.type === "array") return samplesOf(shape.items as Shape, name).map((item) => [item]);
    const needed = partsOf(shape)
      .filter(([key]) => shape.required?.includes(key))
      .map(([key, part]) => [key, samplesOf(part, key)] as const);
    const first = Object.fromEntries(needed.map(([key, [value]]) => [key, value]));
    // Varies one key at a time around `first`, so two keys with three and two samples give 1 + 2 +
    // 1 = 4 inputs and not 6.
    return [
      first,
      ...needed.flatMap(([key, [, ...more]]) => more.map((value) => ({ ...first, [key]: value }))),
    ];
  });
}

/** Every single value that a shape can hold, the optional ones too. */
export function fieldsOf(whole: Shape, place: Place, isRequired = true): Field[] {
  const fields = choicesOf(whole).flatMap((shape): Field[] => {
    if (shape.type === "array") return fieldsOf(shape.items as Shape, [...place, 0], isRequired);
    if (!shape.properties) return [{ place, shape, isRequired }];
    return partsOf(shape).flatMap(([key, part]) =>
      fieldsOf(part, [...place, key], isRequired && Boolean(shape.required?.includes(key))),
    );
  });
  // Branches of a choice can hold the same key. The first field found for a place stands for it.
  return fields.filter(
    (field, index) => fields.findIndex(({ place }) => `${place}` === `${field.place}`) === index,
  );
}

/**
 * Copies along the way and leaves the input as it was. What is missing gets built: {} with
 * ["notes", 0, "id"] and 7 becomes { notes: [{ id: 7 }] }. An array on the way keeps just its
 * first item.
 */
export function withValue<T>(input: T, [key, ...rest]: Place, value: unknown): T {
  if (key === undefined) return value as T;
  if (key === 0) return [withValue((input as unknown[] | undefined)?.[0], rest, value)] as T;
  const record = isRecord(input) ? input : ({} as Record<string, unknown>);
  return { ...record, [key]: withValue(record[key], rest, value) } as T;
}

export const valueAt = (input: unknown, place: Place) =>
  place.reduce((value, key) => (value as Record<string, unknown> | undefined)?.[key], input);

export const placesOf = (value: unknown, place: Place): Place[] =>
  typeof value === "object" && value
    ? Object.entries(value).flatMap(([key, part]) =>
        placesOf(part, [...place, Array.isArray(value) ? 0 : key]),
      )
    : [place];
