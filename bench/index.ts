/*
 * Runs the benchmark groups one after another, or the one named on the command line, and prints a
 * table for each. measure calls a group through measureOnce, which gives it a backend of its own,
 * while the browser is shared by all. A group with rows over their limit runs twice more, and the
 * exit code is 1 if a row is still over.
 */
import { chromium } from "@playwright/test";
import { launchOptions } from "../scripts/chromium.mjs";
import { Backend } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { agent } from "./agent";
import { calendar } from "./calendar";
import { cloudEditor } from "./cloud-editor";
import { cloudNotes } from "./cloud-notes";
import { habits } from "./habits";
import { knowledgeBases } from "./knowledge-bases";
import { knowledgePreparation } from "./knowledge-preparation";
import { knowledgeReading } from "./knowledge-reading";
import { mailEngine } from "./mail-engine";
import { notes } from "./notes";
import { notesImport } from "./notes-import";
import { prefetch } from "./prefetch";
import { reading } from "./reading";
import { search } from "./search";
import { startUp } from "./start-up";
import { tasks } from "./tasks";
import { figure, type Row, type Tools } from "./tools";
import { twoDevices } from "./two-devices";
import { usage } from "./usage";
import { webmailCompose } from "./webmail-compose";
import { webmailFiles } from "./webmail-files";
import { webmailList } from "./webmail-list";

// Imports are evaluated before this line, so a module that reads the variable while loading does
// not see it; code that runs later does.
process.env.BENCHMARK = "1";

const groups: Record<string, (tools: Tools) => Promise<Row[]>> = {
  startUp,
  tasks,
  notes,
  notesImport,
  cloudNotes,
  cloudEditor,
  calendar,
  habits,
  reading,
  search,
  prefetch,
  twoDevices,
  agent,
  mailEngine,
  knowledgeReading,
  knowledgeBases,
  knowledgePreparation,
  webmailList,
  usage,
  webmailCompose,
  webmailFiles,
};

/** As its file is named, or as its function. */
const wanted = process.argv[2]?.replaceAll("-", "").toLowerCase();
/**
 * "cloud-editor" and "cloudEditor" both become "cloudeditor". Without an argument all groups pass.
 */
const measured = Object.entries(groups).filter(([name]) => !wanted || wanted === name.toLowerCase());
if (measured.length === 0) throw new Error(`There is no group "${process.argv[2]}"`);
const browser = await chromium.launch(launchOptions());

async function measureOnce(measure: (tools: Tools) => Promise<Row[]>) {
  const backend = new Backend();
  try {
    await backend.start();
    backend.administrator = await register(backend);
    // Without await the finally block would remove the backend while the group is still measuring.
    return await measure({ backend, browser });
  } finally {
    await backend.remove();
  }
}

// A value that is no number is over, too.
const isOver = ({ value, limit }: Row) => limit !== undefined && !(value <= limit);
/**
 * NaN makes a comparison in sort meaningless; as infinity it comes last.
 */
const orInfinite = ({ value }: Row) => (Number.isNaN(value) ? Number.POSITIVE_INFINITY : value);

/** Of a hundred rows one or two come out over for nothing. So what is over is measured twice more, and the median counts. */
async function measure([name, group]: (typeof measured)[number]) {
  const rows = await measureOnce(group);
  const over = rows.filter(isOver);
  if (over.length === 0) return rows;
  console.log(
    `${name}, twice more: ${over.map(({ what, value }) => `${what} (${figure(value)})`).join("; ")}`,
  );
  const others = [await measureOnce(group), await measureOnce(group)];
  return rows.map((row) => {
    if (!isOver(row)) return row;
    // With 1.6, 1.2 and 1.4 against a limit of 1.5 the row becomes 1.4 and passes. Rows are
    // matched by their text, so it has to be the same in each run.
    const all = [row, ...others.flatMap((again) => again.filter(({ what }) => what === row.what))];
    return all.sort((a, b) => orInfinite(a) - orInfinite(b))[1] ?? row;
  });
}

for (const group of measured) {
  const rows = await measure(group);
  console.log(group[0]);
  console.table(
    rows.map((row) => ({
      measured: row.what,
      value: `${figure(row.value)} ${row.unit}`,
      limit: row.limit === undefined ? "" : `${row.limit} ${row.unit}`,
      from: row.detail ?? "",
      "": isOver(row) ? "over" : "",
    })),
  );
  // Setting the code instead of exiting lets the remaining groups run and the browser close.
  if (rows.some(isOver)) process.exitCode = 1;
}
await browser.close();
