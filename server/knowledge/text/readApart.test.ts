/*
 * Starts real child processes through readApart and checks how each file ends: as a reading, or as
 * the message of the bound it ran into. The tests run at once, under a different user each.
 */
import { deflateSync } from "node:zlib";
import { expect, test } from "vitest";
import { pdfOf } from "../../../tests/support/documents";
import { readApart } from "./readApart";

const HARMLESS = pdfOf([["无害"]]);
/**
 * Packed it is small, unpacked 200 MiB of spaces. Its case allows 500 seconds, so that memory runs
 * out before time does.
 */
const ENDLESS = pdfOf([deflateSync(Buffer.alloc(200 * 2 ** 20, " "), { level: 1 })]);
const NESTED = Buffer.from(`<body>${"<div>很深".repeat(1000)}</body>`);

test.concurrent.for<[string, Parameters<typeof readApart>, object]>([
  ["a sound file is read", [0, "pdf", HARMLESS], { text: "无害" }],
  [
    "a broken one says so",
    [1, "docx", Buffer.from("PK 不是压缩包")],
    { message: "内容已损坏或格式不符，无法读取" },
  ],
  [
    "one that unpacks without end is stopped by the bound on memory",
    [2, "pdf", ENDLESS, { megabytes: 320, seconds: 500 }],
    { message: expect.stringContaining("内存上限") },
  ],
  [
    "a page that takes for ever is stopped by the bound on time",
    [3, "html", NESTED, { seconds: 0.2 }],
    { message: expect.stringContaining("读取超过") },
  ],
])("%s", async ([, file, outcome], { expect }) => {
  // The catch turns a rejection into a value, so readings and errors are matched alike.
  expect(await readApart(...file).catch((error) => error)).toMatchObject(outcome);
});
