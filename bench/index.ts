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
const browser = await chromium.launch(launchOptions());
const rows: Row[] = [];
for (const [name, measure] of Object.entries(groups)) {
  if (wanted && wanted !== name.toLowerCase()) continue;
  const backend = new Backend();
  try {
    await backend.start();
    backend.administrator = await register(backend);
    rows.push(...(await measure({ backend, browser })));
  } finally {
    await backend.remove();
  }
}
await browser.close();
if (rows.length === 0) throw new Error(`There is no group "${process.argv[2]}"`);

// A value that is no number is over, too.
const isOver = ({ value, limit }: Row) => limit !== undefined && !(value <= limit);
console.table(
  rows.map((row) => ({
    measured: row.what,
    value: `${figure(row.value)} ${row.unit}`,
    limit: row.limit === undefined ? "" : `${row.limit} ${row.unit}`,
    from: row.detail ?? "",
    "": isOver(row) ? "over" : "",
  })),
);
if (rows.some(isOver)) process.exitCode = 1;
