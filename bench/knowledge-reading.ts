import { setTimeout as wait } from "node:timers/promises";
import type { KnowledgeSource } from "common/knowledge";
import { pdfOf } from "../tests/support/documents";
import { register } from "../tests/support/test";
import { median, type Pair, percentile95, type Row, ratioRow, type Tools, timesDuring } from "./tools";

const PAGES = 250;
const ROUNDS = 5;
const SENTENCE = "模块在第一次用到的时候才加载，加载之后留在内存里，直到程序结束为止才会被释放掉。";

const manual = () =>
  pdfOf(
    Array.from({ length: PAGES }, (_, page) => [
      `# 第${page + 1}节 模块`,
      ...Array(40).fill(SENTENCE),
      "本节完。",
    ]),
  );

export async function knowledgeReading({ backend }: Tools): Promise<Row[]> {
  const [uploader, other] = [await register(backend), await register(backend)];
  await backend.lever("knowledge", { user: other.user.id, sources: 200 });
  const body = new FormData();
  body.set("file", new File([new Uint8Array(manual())], "手册.pdf"));

  async function upload() {
    const headers = { Authorization: `Bearer ${uploader.token}` };
    const response = await fetch(`${backend.origin}/api/knowledge-preparation/upload`, {
      method: "POST",
      headers,
      body,
    });
    const { source } = (await response.json()) as { source: KnowledgeSource };
    if (!source.content.includes(`第${PAGES}节`))
      throw new Error(`The PDF was not read: ${source.parse_error}`);
  }

  const requestTimes = (meanwhile: Promise<unknown>) =>
    timesDuring(meanwhile, () => backend.call(other, "/knowledge-preparation/workspace"));

  await requestTimes(wait(1000));
  const times: Pair<number[]> = [[], []];
  const readings: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times[0].push(...(await requestTimes(wait(1500))));
    const start = performance.now();
    times[1].push(...(await requestTimes(upload())));
    readings.push(performance.now() - start);
  }
  const what = `Other requests while a PDF of ${PAGES} pages is read, against their usual time`;
  return [
    ratioRow(what, times, 1.5),
    ratioRow(`${what}, 95th percentile`, times, undefined, { of: percentile95 }),
    { what: `Uploading and reading a PDF of ${PAGES} pages`, value: median(readings) / 1000, unit: "s" },
  ];
}
