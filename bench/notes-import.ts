/*
 * Times an import of 1,000 notes against one of 10,000, and another user's requests while the
 * large one runs. Both archives are built once, and importTime sends one of them for a newly
 * registered account, so that no import meets the notes of an earlier one. It serves in two ways:
 * interleaved uses the time it returns, and requestTimes only needs it as work in the background.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { FlomoImportResult } from "common/notes";
import { format } from "date-fns";
import { exportOf, importForm, memo, PIXEL } from "../tests/support/flomo";
import { register } from "../tests/support/test";
import { interleaved, type Pair, percentile95, type Row, ratioRow, type Tools, timesDuring } from "./tools";

const ROUNDS = 3;
const SENTENCE = "把一天里冒出来的念头先记下来，晚上再看哪些值得<strong>继续想</strong>下去。";

/** One note an hour, every fiftieth with a picture. */
async function sampleExport(count: number) {
  const files: Record<string, Buffer> = {};
  const memos = Array.from({ length: count }, (_, index) => {
    const time = format(Date.UTC(2024, 0, 1) - index * 3_600_000, "yyyy-MM-dd HH:mm:ss");
    // Either false or the path inside the archive. Of 1,000 notes 20 have a picture, at index 0,
    // 50 and so on up to 950; of 10,000 it is 200.
    const picture = index % 50 === 0 && `file/${index}.png`;
    if (picture) files[picture] = PIXEL;
    const content = `<p>#主题${index % 40}/想法 第 ${index} 条</p><p>${SENTENCE}</p><p>${SENTENCE}</p>`;
    return memo(time, content, picture ? `<img src="${picture}">` : "");
  });
  return { count, archive: await exportOf(memos, files) };
}

export async function notesImport({ backend }: Tools): Promise<Row[]> {
  const [small, large] = [await sampleExport(1000), await sampleExport(10_000)];
  const other = await register(backend);
  await backend.lever("notes", { user: other.user.id, notes: 500 });

  async function importTime({ count, archive }: typeof small) {
    const headers = { Authorization: `Bearer ${(await register(backend)).token}` };
    const body = importForm(archive, false);
    // The account and the form are ready before the clock starts, and it stops when the whole
    // answer has been read.
    const start = performance.now();
    const response = await fetch(`${backend.origin}/api/notes/import/flomo`, {
      method: "POST",
      headers,
      body,
    });
    const { imported } = (await response.json()) as FlomoImportResult;
    // An import that left notes out would be faster, so the number has to match exactly.
    if (imported !== count) throw new Error(`Imported ${imported} of ${count} notes`);
    return performance.now() - start;
  }
  const requestTimes = (meanwhile: Promise<unknown>) =>
    timesDuring(meanwhile, () => backend.call(other, "/notes?paged=true"));

  await requestTimes(importTime(small));
  const imports = await interleaved(ROUNDS, [small, large], importTime);
  const requests: Pair<number[]> = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    requests[0].push(...(await requestTimes(wait(3000))));
    requests[1].push(...(await requestTimes(importTime(large))));
  }
  // With ten times the notes, a limit of 12 leaves a fifth above proportional growth.
  return [
    ratioRow("Importing 10,000 notes against 1,000", imports, 12),
    ratioRow("Other requests during an import, against their usual time, 95th percentile", requests, 3, {
      of: percentile95,
    }),
  ];
}
