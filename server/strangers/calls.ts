/*
 * Lists what the app can be called with and sends one such call, giving back its status, headers
 * and text. `callsOf` merges the app's routes with the router's procedures under unique names, so
 * that both kinds can be handled alike. `send` then fills the path, query and body from an
 * `Input`, where `isProcedure` decides how the body is wrapped.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { AnyTRPCProcedure } from "@trpc/server";
import type { z } from "zod";
import { API } from "../webmail/paths";
import type { Webmail } from "../webmail/testing";
import { webmailRouter } from "../webmail/webmailRouter";

export interface Call {
  /** "GET /todos/:id", or the path of a procedure. */
  name: string;
  method: string;
  path: string;
  isProcedure: boolean;
  /** Its room says that it is for administrators alone. */
  isAdministration: boolean;
  schema?: z.ZodType;
}

export interface Input {
  params?: Record<string, unknown>;
  query?: Record<string, unknown>;
  headers?: Record<string, unknown>;
  body?: unknown;
  /** In place of the body. */
  raw?: RequestInit["body"];
}

export interface Answer {
  status: number;
  headers: Headers;
  text: string;
}

/** Every route of the app and every procedure of the router. What takes something away comes last. */
export function callsOf({ app, backend }: Webmail): Call[] {
  const administration = new Set(
    backend.rooms
      .flatMap((room) => room.administrators ?? [])
      .flatMap((family) => family(backend).routes)
      .map(({ method, path }) => `${method} ${path}`),
  );
  const routes = app.routes
    .filter(({ method, path }) => method !== "ALL" && !path.startsWith(`${API}/trpc`))
    .map(({ method, path }) => {
      const name = `${method} ${path.replace(/^\/api/, "")}`;
      return { name, method, path, isProcedure: false, isAdministration: administration.has(name) };
    });
  const procedures = Object.entries(webmailRouter._def.procedures).map(([name, procedure]) => ({
    name,
    method: "POST",
    path: `${API}/trpc/${name}`,
    isProcedure: true,
    isAdministration: false,
    schema: (procedure as unknown as AnyTRPCProcedure)._def.inputs[0] as z.ZodType | undefined,
  }));
  // The index of the first pattern that fits is the turn, and higher turns go first: "POST /notes"
  // gets 3, "DELETE /notes/:id" 2 and "POST /auth/logout" 0. The last pattern fits every name, so
  // `findIndex` never gives -1 here. A logout any earlier could end the sign-in that later calls
  // need.
  const ORDER = [/logout/, /connections\.delete|DELETE \/mail\/acc/, /delete|trash|dismiss|cancel/i, /./];
  const turnOf = ({ name }: Call) => ORDER.findIndex((pattern) => pattern.test(name));
  const calls = new Map([...routes, ...procedures].map((call) => [call.name, call]));
  return [...calls.values()].sort((first, second) => turnOf(second) - turnOf(first));
}

export const paramsOf = ({ path }: Call): string[] => path.match(/(?<=:)\w+/g) ?? [];

/** A stream of events gives what it has to tell at once. */
async function textOf(response: Response) {
  if (!response.headers.get("Content-Type")?.includes("event-stream")) return response.text();
  const reader = response.body?.getReader();
  let text = "";
  for (;;) {
    // The read of a stream that stays open may never settle, so it races against one turn of the
    // event loop. If the turn wins, `piece` is undefined and the loop ends, as it does when the
    // stream is done.
    const piece = await Promise.race([reader?.read(), nextTurn()]);
    if (!piece?.value) break;
    text += Buffer.from(piece.value);
  }
  await reader?.cancel();
  return text;
}

export async function send({ app }: Webmail, call: Call, input: Input): Promise<Answer> {
  const { method } = call;
  const path = call.path.replace(/:(\w+)/g, (_, name) => encodeURIComponent(`${input.params?.[name]}`));
  const query = new URLSearchParams(input.query as Record<string, string>);
  const json = call.isProcedure ? { json: input.body } : input.body;
  // A request with GET must not have a body. Elsewhere `raw` goes out unserialised, which allows
  // for broken JSON and streams.
  const body = method === "GET" ? undefined : (input.raw ?? JSON.stringify(json));
  const init = { method, headers: input.headers, body, duplex: "half" } as RequestInit;
  const response = await app.request(`${path}?${query}`, init);
  return { status: response.status, headers: response.headers, text: await textOf(response) };
}
