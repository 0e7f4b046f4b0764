/*
 * Pins the exact fingerprints of mails with an id, then those of mails without one. Each row of
 * the table gives header lines, which are joined with a body, written with both kinds of line end
 * and compared with one expected text, so neither folding nor line ends may show in the result.
 */
import { expect, test } from "vitest";
import { fingerprintOf } from "./fingerprint";

const DATE = "Date: Mon, 28 Dec 2026 15:00:00 +0800";
const FROM = 'From: "=?utf-8?B?5byg5Lyf?=" <zhang@example.com>';
const ID = "Message-ID: <a1@example.com>";
/**
 * The date in milliseconds, the id and the sender; the space at the end stands before the name of
 * a list, which is empty here.
 */
const PLAIN = "1798441200000 a1@example.com zhang@example.com ";

// Fingerprints are stored: a change of one of these makes old mail new.
test.each<[string, string[], string]>([
  ["a plain mail", [DATE, FROM, ID, "Subject: 周报"], PLAIN],
  [
    "what servers and programs add, reorder, fold and write anew",
    [
      "Received: from a (a [10.0.0.1]) by b; Tue, 29 Dec 2026 00:00:00 +0000",
      "X-Status: RO",
      "Message-Id:\r\n <a1@example.com>",
      "Subject: =?gb2312?B?1tyxqA==?=",
      "from:\t=?gb2312?B?1cXOsA==?=\r\n\t<zhang@example.com>",
      "DATE: Mon, 28 Dec 2026 07:00:00 GMT (UTC)",
    ],
    PLAIN,
  ],
  ["a name in raw bytes", [DATE, "From: \xd5\xc5\xce\xb0 <zhang@example.com>", ID], PLAIN],
  ["lines that come twice", [DATE, FROM, ID, "Message-ID: <b2@example.com>", "From: b@example.com"], PLAIN],
  ["no brackets", [DATE, "From: zhang@example.com (Zhang)", "Message-ID: a1@example.com"], PLAIN],
  ["an address in the name", [DATE, 'From: "Ann <ann@a.cn>" (for <b@a.cn>) <zhang@example.com>', ID], PLAIN],
  ["a quote that nobody closes", [DATE, 'From: @ "Zhang \\"(a@a.cn) zhang@example.com b@a.cn', ID], PLAIN],
  ["no date", [FROM, ID], "0 a1@example.com zhang@example.com "],
  [
    "the copy of a mailing list",
    [
      DATE,
      FROM,
      ID,
      "List-Id: =?utf-8?B?5bel56iL?= <dev.example.com>",
      "List-Post: <mailto:dev@example.com>",
    ],
    `${PLAIN}<dev.example.com>`,
  ],
  [
    "a list without an id",
    [DATE, FROM, ID, "List-Post: <mailto:dev@example.com>"],
    `${PLAIN}<mailto:dev@example.com>`,
  ],
])("%s", (_, head, fingerprint) => {
  // It stands in the body, behind the blank line, where no header may be looked for.
  const text = "Message-ID: <quoted@example.com>";
  for (const lineEnd of ["\r\n", "\n"]) {
    const raw = Buffer.from([...head, "", text].join("\r\n").replaceAll("\r\n", lineEnd), "latin1");
    expect(fingerprintOf(raw, 0)).toBe(fingerprint);
  }
});

test("mails without an id are told apart by their bytes and by when they came", () => {
  const scan = (page: string, arrived: number) =>
    fingerprintOf(Buffer.from(`Subject: Scan\r\n\r\n第${page}页`), arrived);
  // The time in base 36 comes first: one millisecond more turns 9s into 9t, while the same bytes
  // keep the same hash.
  expect([scan("一", 1e12), scan("二", 1e12), scan("一", 1e12 + 1)]).toEqual([
    "cre66i9s-LTSmoPXqxrR6MzCy0d41w2",
    "cre66i9s-cv9PlEyjRBzVtLn8hZHJPp",
    "cre66i9t-LTSmoPXqxrR6MzCy0d41w2",
  ]);
});
