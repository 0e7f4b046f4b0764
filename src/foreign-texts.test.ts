import { searchedText, searchTerms } from "common/search";
import { isEmail } from "common/text";
import { plainText } from "common/typed-markup";
import { readTypedTask } from "common/typed-tasks/readTypedTask";
import { expect, test } from "vitest";
import { markdownToHtml } from "@/core/markdown";
import { parseAddressList } from "@/ferrow/compose/reply-rules/addresses";
import { pageText } from "../server/agent/tools/page-text";
import { readTaskLines } from "../server/cloud-notes/task-lines";
import { sharesIn, workOf } from "../server/connectors/douyin/shares";
import { splitIntoCards } from "../server/knowledge/organizing/splitting";
import { createCssCleaner } from "../server/mail/html/createCssCleaner";
import { sanitizeMail } from "../server/mail/html/sanitizeMail";
import { textAsHtml } from "../server/mail/html/textAsHtml";
import { parseAddresses } from "../server/mail/mime/addresses";
import { fingerprintOf } from "../server/mail/mime/fingerprint";
import { htmlToText } from "../server/mail/mime/htmlToText";
import { parseMail } from "../server/mail/mime/parseMail";
import { plainPartOf } from "../server/mail/mime/plainPartOf";
import { isTooLongAnAnswer } from "../server/models/failures";
import { memosOf } from "../server/notes/import/memos";
import { parseSearch } from "../server/webmail/search/parseSearch";

const ADDRESS = ["a@", ".", "<", '"', "\\", "(", ";", " "];
const HEAD = ["@", "<", '"', "\\", "(", "=?utf-8?B?", " ", "\r\n "];
const HTML = ["<p>", "<ul>", "<a ", "<!--", "&amp;", '"', "\n", "\u00a0"];
const CSS = ["a{", "}", ":", ";", "/*", "(", "\\", '"'];
const LINK = ["https://", "/", ".", "(", "*", "a@", "，", " "];
const MARKS = ["**", "*", "`", "- [ ] ", "|", "#", " ", "\r"];
const MARKDOWN = [...MARKS, "[", "![", "\\]", "](https:", "1\\"];

type Reader = (text: string) => unknown;

/** What reads the texts of strangers and of other users, with the signs that its patterns know. */
const READERS: [name: string, read: Reader, signs: string[]][] = [
  ["isEmail", isEmail, ADDRESS],
  ["parseAddresses", parseAddresses, ADDRESS],
  ["parseAddressList", parseAddressList, ADDRESS],
  ["fingerprintOf, id", (text) => fingerprintOf(Buffer.from(`Message-ID: ${text}`), 0), HEAD],
  [
    "fingerprintOf, sender",
    (text) => fingerprintOf(Buffer.from(`Message-ID: <a@b>\r\nFrom: ${text}`), 0),
    HEAD,
  ],
  ["parseMail", (text) => parseMail(Buffer.from(`From: ${text}\r\nReferences: ${text}`)), HEAD],
  ["htmlToText", htmlToText, HTML],
  ["plainPartOf", plainPartOf, HTML],
  ["sanitizeMail", (text) => sanitizeMail(text, { remotePicture: () => undefined }), HTML],
  ["cleanSheet", (text) => createCssCleaner(String).cleanSheet(text), CSS],
  ["textAsHtml", textAsHtml, LINK],
  ["pageText", (text) => pageText(Buffer.from(text), "text/html"), HTML],
  ["memosOf", (text) => [...memosOf(`<div class="memo"><div class="content">${text}`)], HTML],
  ["plainText", (text) => plainText(text), MARKDOWN],
  ["searchedText", searchedText, MARKDOWN],
  ["readTaskLines", (text) => readTaskLines(text), MARKDOWN],
  ["splitIntoCards", (text) => splitIntoCards(text), MARKDOWN],
  ["markdownToHtml", markdownToHtml, MARKS],
  ["searchTerms", searchTerms, ['"', " ", "a"]],
  ["parseSearch", (text) => parseSearch(text), ['"', "(", "from:", " "]],
  [
    "isTooLongAnAnswer",
    (message) => isTooLongAnAnswer({ status: 400, message }),
    ["prompt_tokens", "max_", "a", " "],
  ],
  // The agent reads tasks on the server.
  [
    "readTypedTask",
    (text) => readTypedTask(text),
    ["明天 ", "明早", "星期三", "3月5日", "下午", "3/5", "#", "1"],
  ],
  ["sharesIn", sharesIn, LINK],
  ["workOf", (text) => workOf(`https://v.douyin.com/${text}`), LINK],
];

/** Of a mail's head no more than 64 kB are read. */
const LENGTH = 60_000;
const NOTICED_MS = 100;
/** Four times the text costs four times as much, and sixteen times where a pattern begins anew at each sign. */
const STEEP = 8;

const filled = (signs: string, length: number) => signs.repeat(length / signs.length);
/** A pattern may need a beginning to start from, an end to fail at, or both. */
const LAYOUTS: ((one: string, other: string, length: number) => string)[] = [
  (one, other, length) => filled(one + other, length),
  (one, other, length) => one + filled(other, length),
  (one, other, length) => filled(other, length) + one,
  (one, other, length) => one + filled(other, length) + one,
];

/** The work of this process alone, however busy the machine is: user and system time, whose sum alone is exact. */
async function costOf(read: Reader, text: string) {
  const before = process.cpuUsage();
  await read(text);
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}

/**
 * How many times the cost of the short text the long one costs, by the least of several runs. While it looks steep there
 * are more of them: clearing the memory counts as well, and takes longer beside other tests.
 */
async function growthOf(read: Reader, short: string, long: string) {
  let [less, more] = [Number.POSITIVE_INFINITY, await costOf(read, long)];
  for (let run = 0; more > NOTICED_MS && (run < 3 || (run < 12 && more >= STEEP * less)); run++) {
    less = Math.min(less, await costOf(read, short));
    more = Math.min(more, await costOf(read, long));
  }
  return more > NOTICED_MS ? more / less : 1;
}

test.each(READERS)("%s takes about four times as long for four times the text", async (_, read, signs) => {
  const pairs = signs.flatMap((one) => signs.map((other) => [one, other] as const));
  for (const [one, other] of pairs)
    for (const layout of LAYOUTS) {
      const text = (length: number) => layout(one, other, length);
      expect(await growthOf(read, text(LENGTH / 4), text(LENGTH)), text(40)).toBeLessThan(STEEP);
    }
});
