// Reads one file and ends. The libraries are not safe against hostile input, so they are loaded here alone.
import { Worker } from "node:worker_threads";

const READERS = {
  pdf: {
    name: "readPdf",
    libraries: ["pdfjs-dist/legacy/build/pdf.mjs", "pdfjs-dist/legacy/build/pdf.worker.mjs"],
  },
  docx: { name: "readDocx", libraries: ["mammoth", "linkedom"] },
  html: { name: "readArticle", libraries: ["@mozilla/readability", "linkedom"] },
};

const [format, megabytes] = process.argv.slice(2);
const { name, libraries } = READERS[format];

// Before TypeScript is switched on, which is why this is plain script: its loader would rewrite them, and for PDF that
// takes seconds and nearly all the memory that is allowed.
for (const library of libraries) await import(library);
(await import("tsx/esm/api")).register();
const { [name]: read } = await import(`./${name}.ts`);
const { Unreadable } = await import("./reading.ts");

// A thread, since the main one may never pause, and a limit on the heap would not count buffers. The two minutes are
// for a server that has died meanwhile.
const WATCH = `const end = performance.now() + 120_000;
setInterval(() => {
  if (process.memoryUsage.rss() > ${Number(megabytes)} * 2 ** 20 || performance.now() > end) process.kill(process.pid, "SIGKILL");
}, 20)`;
new Worker(WATCH, { eval: true }).once("online", () => process.send("ready"));

process.once("disconnect", () => process.exit());
process.once("message", async (bytes) => {
  try {
    process.send(await read(bytes));
  } catch (error) {
    process.send({ failure: error instanceof Unreadable ? error.message : "内容已损坏或格式不符，无法读取" });
  }
});
