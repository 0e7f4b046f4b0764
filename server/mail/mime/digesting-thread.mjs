import { parentPort } from "node:worker_threads";
import { require } from "tsx/cjs/api";

// A thread does not inherit the loader of TypeScript.
const { digest } = require("./digest.ts", import.meta.url);

parentPort.on("message", async ({ id, sources }) => {
  const digests = [];
  for (const source of sources) digests.push(await digest(Buffer.from(source, "latin1")));
  parentPort.postMessage({ id, digests });
});
// No question has this id: it says that the thread is ready.
parentPort.postMessage({ id: 0 });
