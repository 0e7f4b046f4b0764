import { setImmediate as nextTurn } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import { type Digest, digest } from "./digest";

const SCRIPT = new URL("./digesting-thread.mjs", import.meta.url);
/** Left alone, its heap would grow by as much as the machine has to spare. */
const LIMITS = { maxYoungGenerationSizeMb: 12, maxOldGenerationSizeMb: 128 };

async function digestHere(raws: Buffer[]) {
  const digests: Digest[] = [];
  for (const raw of raws) {
    digests.push(await digest(raw));
    // Parsing never waits by itself, and requests must get their turn.
    await nextTurn();
  }
  return digests;
}

function startThread(idleMs: number) {
  const worker = new Worker(SCRIPT, { execArgv: [], resourceLimits: LIMITS });
  const asked = new Map<number, (digests?: Digest[]) => void>();
  let idle: NodeJS.Timeout | undefined;
  let lastId = 0;
  const thread = {
    state: "starting" as "starting" | "ready" | "ended" | "failed",
    /** Gives nothing if the thread ends first. */
    ask: (raws: Buffer[]) =>
      new Promise<Digest[] | undefined>((resolve) => {
        asked.set(++lastId, resolve);
        // As text, since a buffer would be copied with all the memory that it is a part of.
        worker.postMessage({ id: lastId, sources: raws.map((raw) => raw.toString("latin1")) });
      }),
  };
  worker.on("message", ({ id, digests }: { id: number; digests?: Digest[] }) => {
    if (thread.state === "starting") thread.state = "ready";
    idle = idle?.refresh() ?? setTimeout(() => worker.terminate(), idleMs).unref();
    asked.get(id)?.(digests);
    asked.delete(id);
  });
  worker.on("error", (error) => {
    thread.state = "failed";
    console.error(error);
  });
  worker.on("exit", () => {
    if (thread.state !== "failed") thread.state = "ended";
    for (const answer of asked.values()) answer();
  });
  worker.unref();
  return thread;
}

/** Digests mails, without their `source`: on a second thread while one is ready, and else on this one. */
export function createDigester({ idleMs = 10_000 } = {}) {
  let thread: ReturnType<typeof startThread> | undefined;
  return {
    /** Starts the thread, which ends by itself when nothing more comes. One that has failed is not tried again. */
    expectMany() {
      if (!thread || thread.state === "ended") thread = startThread(idleMs);
    },
    state: () => thread?.state,
    digestAll: async (raws: Buffer[]) =>
      (thread?.state === "ready" && (await thread.ask(raws))) || digestHere(raws),
  };
}

/** One for all mailboxes. */
export const digester = createDigester();
