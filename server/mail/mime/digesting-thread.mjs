import { parentPort } from "node:worker_threads";
import { require } from "tsx/cjs/api";

// A thread does not inherit the loader of TypeScript.
const { digest } = require("./digest.ts", import.meta.url);

parentPort.on("message", async ({ id, lengths, raws }) => {
  const digests = [];
  let at = raws.byteOffset;
  for (const length of lengths) {
    digests.push(await digest(Buffer.from(raws.buffer, at, length)));
    at += length;
  }
  parentPort.postMessage({ id, digests });
});
// No question has this id: it says that the thread is ready.
parentPort.postMessage({ id: 0 });
