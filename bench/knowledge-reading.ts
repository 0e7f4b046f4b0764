/*
 * Times the reading of a PDF and of a web page, and how far the PDF slows another user's requests.
 * knowledgeReading runs five rounds against the backend, each a quiet stretch followed by an
 * upload, so that both samples are spread over the same period. readingTimes needs no server: it
 * calls readArticle in this process, next to Readability on its own. Both look for the last part
 * of the text, since a reading that broke off early would pass for a fast one.
 */
import { setTimeout as wait } from "node:timers/promises";
import { Readability } from "@mozilla/readability";
import type { KnowledgeSource } from "common/knowledge";
import { parseHTML } from "linkedom";
import { readArticle } from "../server/knowledge/text/readArticle";
import { pdfOf } from "../tests/support/documents";
import { register } from "../tests/support/test";
import {
  interleaved,
  median,
  type Pair,
  percentile95,
  type Row,
  ratioRow,
  type Tools,
  timesDuring,
} from "./tools";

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

/** An article between menus, other articles and comments. */
function newsPage() {
  const many = (number: number, write: (index: number) => string) =>
    Array.from({ length: number }, (_, index) => write(index)).join("");
  const others = many(
    500,
    (index) => `<li><a href="/news/${index}"><span>另一篇文章 ${index}</span></a></li>`,
  );
  const paragraphs = many(200, (index) => `<p>${index}：${SENTENCE}<b>${SENTENCE}</b></p>`);
  const comments = many(
    300,
    (index) => `<div class="comment"><div><p>${index} 楼：${SENTENCE}</p></div></div>`,
  );
  return `<html><head><title>模块</title></head><body><div class="menu"><ul>${others}</ul></div>
    <div class="article-content"><h1>模块</h1>${paragraphs}</div><div class="comments">${comments}</div>
    <div class="related"><ul>${others}</ul></div></body></html>`;
}

/** With the library alone, and with all that we do. */
function readingTimes() {
  const page = newsPage();
  // Parsing the HTML counts as part of the library's time, so both sides start from the whole
  // page.
  const alone = async () => new Readability(parseHTML(page).document).parse()?.textContent;
  const whole = async () => (await readArticle(Buffer.from(page))).text;
  return interleaved(15, [alone, whole], async (read) => {
    const start = performance.now();
    const text = await read();
    // Paragraphs are numbered 0 to 199, so this is the last one. A reader's comment cannot stand
    // in for it, since 楼 follows its number.
    if (!text?.includes(`199：${SENTENCE}`)) throw new Error("The web page was not read");
    return performance.now() - start;
  });
}

export async function knowledgeReading({ backend }: Tools): Promise<Row[]> {
  const [uploader, other] = [await register(backend), await register(backend)];
  await backend.lever("knowledge", { user: other.user.id, sources: 200 });
  const body = new FormData();
  body.set("file", new File([new Uint8Array(manual())], "手册.pdf"));

  async function upload() {
    // No content type is set here: fetch writes it itself, with the boundary of the form it
    // encodes. The same form is sent again in each round.
    const headers = { Authorization: `Bearer ${uploader.token}` };
    const response = await fetch(`${backend.origin}/api/knowledge-preparation/upload`, {
      method: "POST",
      headers,
      body,
    });
    const { source } = (await response.json()) as { source: KnowledgeSource };
    // The heading of the last page, 第250节, shows that the reading got that far.
    if (!source.content.includes(`第${PAGES}节`))
      throw new Error(`The PDF was not read: ${source.parse_error}`);
  }

  const requestTimes = (meanwhile: Promise<unknown>) =>
    timesDuring(meanwhile, () => backend.call(other, "/knowledge-preparation/workspace"));

  // A first second of requests is thrown away as a warm-up.
  await requestTimes(wait(1000));
  const times: Pair<number[]> = [[], []];
  const readings: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times[0].push(...(await requestTimes(wait(1500))));
    const start = performance.now();
    // The upload is already under way when timesDuring gets its promise, and the clock for
    // readings was started before it.
    times[1].push(...(await requestTimes(upload())));
    readings.push(performance.now() - start);
  }
  const pages = await readingTimes();
  const what = `Other requests while a PDF of ${PAGES} pages is read, against their usual time`;
  return [
    ratioRow(what, times, 1.5),
    ratioRow(`${what}, 95th percentile`, times, undefined, { of: percentile95 }),
    { what: `Uploading and reading a PDF of ${PAGES} pages`, value: median(readings) / 1000, unit: "s" },
    ratioRow("Reading a web page, against the library alone", pages, 4),
  ];
}
