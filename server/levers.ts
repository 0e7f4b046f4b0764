import { rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { Hono, type MiddlewareHandler } from "hono";
import { z } from "zod";
import type { Backend, Clock } from "./core/backend";
import { notFound, readBody } from "./core/http";

const answerSchema = z.object({
  /** A path with "*" for any text: "/api/todos*". */
  path: z.string(),
  method: z.string().optional(),
  /** Milliseconds to wait first. */
  delay: z.number().default(0),
  /** Milliseconds between the beginning of the real answer and the rest of its body. */
  bodyDelay: z.number().default(0),
  /** Without a status the real answer follows the delay. */
  status: z.number().int().min(200).max(599).optional(),
  body: z.unknown().optional(),
  headers: z.record(z.string(), z.string()).default({}),
  /** How many requests get this answer; without it all. */
  count: z.number().int().min(1).default(Number.MAX_SAFE_INTEGER),
});
/** Sets the clock, or moves it by milliseconds; neither brings back the real time. */
const clockSchema = z.object({
  now: z.iso.datetime({ offset: true }).optional(),
  pass: z.number().optional(),
});
/** Without a version the backend names its own again. */
const versionSchema = z.object({ version: z.string().optional(), notes: z.string().default("") });

export function movableClock(): Clock & { offset: number } {
  return {
    offset: 0,
    now() {
      return new Date(Date.now() + this.offset);
    },
  };
}

async function withLateBody(response: Response, delay: number) {
  const body = new Uint8Array(await response.arrayBuffer());
  const late = new ReadableStream({
    async start(pieces) {
      pieces.enqueue(body.subarray(0, 1));
      await wait(delay);
      pieces.enqueue(body.subarray(1));
      pieces.close();
    },
  });
  return new Response(late, response);
}

export type Levers = ReturnType<typeof createLevers>;

/** What browser tests may do to a backend and no user ever can. Only there with TEST_LEVERS=1. */
export function createLevers(backend: Backend, clock: ReturnType<typeof movableClock>) {
  const { data, folder, rooms } = backend;
  type Answer = z.output<typeof answerSchema>;
  let answers: (Answer & { pattern: RegExp })[] = [];
  let announced: z.output<typeof versionSchema> | undefined;

  const routes = new Hono()
    .post("/reset", async (context) => {
      data.clear();
      rmSync(join(folder, "uploads"), { recursive: true, force: true });
      for (const room of rooms) await room.reset?.(backend);
      answers = [];
      announced = undefined;
      clock.offset = 0;
      return context.json({ ok: true });
    })
    .post("/answers", async (context) => {
      answers = (await readBody(context, z.array(answerSchema))).map((answer) => {
        const source = answer.path.replace(/[\\^$.+?()[\]{}|]/g, "\\$&").replaceAll("*", ".*");
        return { ...answer, pattern: new RegExp(`^${source}$`) };
      });
      return context.json({ ok: true });
    })
    .post("/clock", async (context) => {
      const { now, pass } = await readBody(context, clockSchema);
      if (now) clock.offset = Date.parse(now) - Date.now();
      else clock.offset = pass === undefined ? 0 : clock.offset + pass;
      return context.json({ now: clock.now().toISOString() });
    })
    .post("/version", async (context) => {
      announced = await readBody(context, versionSchema);
      return context.json({ ok: true });
    });
  for (const room of rooms) if (room.levers) routes.route("/", room.levers(backend));
  routes.all("/*", () => {
    throw notFound();
  });

  const interfere: MiddlewareHandler = async (context, next) => {
    const { method, path } = context.req;
    if (announced?.version && path === "/api/version") return context.json(announced);
    const answer = answers.find((one) => one.pattern.test(path) && (one.method ?? method) === method);
    if (!answer) return next();
    answer.count--;
    if (answer.count === 0) answers = answers.filter((one) => one !== answer);
    await wait(answer.delay);
    if (answer.status === undefined) {
      await next();
      if (answer.bodyDelay) context.res = await withLateBody(context.res, answer.bodyDelay);
      return;
    }
    return new Response(JSON.stringify(answer.body ?? {}), {
      status: answer.status,
      headers: { "Content-Type": "application/json", ...answer.headers },
    });
  };

  return { routes, interfere };
}
