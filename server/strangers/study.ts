import { AGENT_RESOURCE_TYPES } from "common/agent";
import { HonoRequest } from "hono/request";
import { vi } from "vitest";
import type { z } from "zod";
import { type Answer, type Call, type Input, paramsOf } from "./calls";
import { heard } from "./heard";
import { choicesOf, type Field, fieldsOf, placesOf, samplesOf, shapeOf, valueAt, withValue } from "./inputs";

export type Ask = (call: Call, input: Input) => Promise<Answer>;
export type Id = string | number;

/** One way to make a call, with every value that it reads. */
export interface Variant {
  input: Input;
  fields: Field[];
}

export const MISSING = 987_654_321;

/** Parts of a path or a query that are no ids. */
const WORDS: Record<string, readonly string[]> = {
  type: [...AGENT_RESOURCE_TYPES, "event"],
  kind: ["popular"],
  provider: ["microsoft"],
  service: ["feishu"],
  version: ["1"],
};
const NAMES_A_RECORD = /(^|_)ids?$|[a-z]Ids?$|Labels$|^(before|cursor|X-Ferrow-Connection)$/;
/** The same for every user. */
const NAMES_NO_RECORD = /^(connectorIds|skillId|providerId|error_id|external_id)$/;

export const nameOf = ({ place }: Field) => String(place.findLast((key) => key !== 0));
export const isId = (field: Field) =>
  field.place[0] === "params"
    ? !WORDS[nameOf(field)]
    : NAMES_A_RECORD.test(nameOf(field)) && !NAMES_NO_RECORD.test(nameOf(field));

export const isLacking = (input: Input, { place }: Pick<Field, "place">) =>
  `${valueAt(input, place)}` === `${MISSING}`;

const takesNumbers = ({ shape }: Field) => shape.type === "integer" || shape.type === "number";
export const idsFor = (field: Field, ids: Id[]) =>
  takesNumbers(field) ? ids.filter((id) => typeof id === "number") : ids;
export const withId = (input: Input, field: Field, id: Id) =>
  withValue(input, field.place, takesNumbers(field) ? id : String(id));

export const withParams = (call: Call, id: Id): Input => ({
  params: Object.fromEntries(paramsOf(call).map((name) => [name, WORDS[name]?.[0] ?? id])),
});

/** Finds out what a call reads by watching it refuse a broken body. Some look for their record first. */
async function watch(call: Call, ask: Ask, ownIds: Id[]) {
  const queried = new Set<string>();
  const { query } = HonoRequest.prototype;
  const spy = vi.spyOn(HonoRequest.prototype, "query").mockImplementation(function (
    this: HonoRequest,
    name?: string,
  ) {
    const all = query.call(this) as Record<string, string>;
    const watched = new Proxy(all, { get: (_, key: string) => queried.add(key) && all[key] });
    return (name ? watched[name] : watched) as never;
  });
  heard.schema = undefined;
  const mayTryOwn = call.method !== "DELETE" && paramsOf(call).length > 0;
  for (const id of [MISSING, ...(mayTryOwn ? ownIds : [])])
    if ((await ask(call, { ...withParams(call, id), raw: "{" })).status !== 404) break;
  spy.mockRestore();
  return { queried, schema: heard.schema as z.ZodType | undefined };
}

function uploadForm() {
  const form = new FormData();
  for (const field of ["file", "image", "archive"]) form.set(field, new File(["GIF89a"], "a.txt"));
  return form;
}

/** The ways to make a call, each with what `hint` holds. An id that no hint gives is a missing one. */
export async function study(call: Call, ask: Ask, ownIds: Id[], hint: Input = {}) {
  const { queried, schema } = call.isProcedure ? { queried: [], ...call } : await watch(call, ask, ownIds);
  const text = (place: string[], isRequired = false): Field => ({ place, shape: {}, isRequired });
  const around = [
    ...paramsOf(call).map((name) => text(["params", name], true)),
    ...[...new Set([...queried, ...Object.keys(hint.query ?? {})])].map((name) => text(["query", name])),
    ...(call.isProcedure ? [text(["headers", "X-Ferrow-Connection"])] : []),
  ];
  const bodies = schema
    ? choicesOf(shapeOf(schema)).flatMap((shape) =>
        samplesOf(shape).map((body) => ({ input: { body }, fields: fieldsOf(shape, ["body"]) })),
      )
    : [{ input: call.isProcedure ? {} : { raw: uploadForm() }, fields: [] }];
  // Ids in a part of the body that its schema leaves open.
  const hinted = placesOf(hint.body, ["body"])
    .filter((place) => isLacking(hint, { place }))
    .map(
      (place): Field => ({
        place,
        shape: typeof valueAt(hint, place) === "number" ? { type: "number" } : {},
        isRequired: true,
      }),
    );
  const types = paramsOf(call).includes("type") ? (WORDS.type ?? []) : [undefined];

  const variants = bodies.flatMap((body) =>
    types.map((type): Variant => {
      const fields = [...around, ...body.fields, ...hinted];
      let input = withValue<Input>({ ...body.input, ...withParams(call, MISSING) }, ["params", "type"], type);
      for (const field of fields) if (field.isRequired && isId(field)) input = withId(input, field, MISSING);
      for (const [part, values] of Object.entries(hint))
        for (const [name, value] of Object.entries(values)) input = withValue(input, [part, name], value);
      return { input, fields };
    }),
  );
  return { schema, variants };
}

/** Looks among the caller's own ids for the one that the call still lacks, so that it gets as far as it can. */
export async function withOwnId(call: Call, { input, fields }: Variant, ask: Ask, ownIds: Id[]) {
  const lacking = fields.find((field) => isId(field) && isLacking(input, field));
  const worth = ({ status }: Answer) => (status < 400 ? 2 : status === 404 ? 0 : 1);
  let best = { input, answer: await ask(call, input) };
  if (!lacking) return best;
  for (const id of idsFor(lacking, ownIds)) {
    if (worth(best.answer) === 2) break;
    const tried = withId(input, lacking, id);
    const answer = await ask(call, tried);
    if (worth(answer) > worth(best.answer)) best = { input: tried, answer };
  }
  return best;
}
