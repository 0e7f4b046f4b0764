/*
 * Checks plain text turned into HTML, alone and then through the sanitiser, with inputs beyond the
 * limits on links and on word length.
 */
import { expect, test } from "vitest";
import { sanitizeMail } from "./sanitizeMail";
import { textAsHtml } from "./textAsHtml";

test("addresses in a plain text are links, and nothing in it is markup", () => {
  const text = '见 https://a.cn/b?c=1&d=2，或写信给 li.an@mail.example.com。\n<b onclick="x">"a@b"';
  expect(textAsHtml(text)).toBe(
    '<div style="white-space:pre-wrap">见 <a href="https://a.cn/b?c=1&amp;d=2">https://a.cn/b?c=1&amp;d=2</a>，' +
      '或写信给 <a href="mailto:li.an@mail.example.com">li.an@mail.example.com</a>。\n' +
      "&lt;b onclick=&quot;x&quot;&gt;&quot;a@b&quot;</div>",
  );
});

test("a log with an address in each of very many lines keeps its lines, and goes without links", () => {
  // So many links would pass the 50,000 elements that the sanitiser takes. The split gives about
  // 120,000 pieces, over the limit of 10,000, so no link is made.
  const log = "https://a.cn/b\n".repeat(60_000);
  expect(sanitizeMail(textAsHtml(log), { remotePicture: () => undefined })).toContain(log);
});

test("a word of millions of signs is shown whole, also in an address", () => {
  // Both are longer than the 5,600,000 signs up to which a word gets breaks.
  for (const word of ["x".repeat(7e6), `见 https://a.cn/${"x".repeat(9e6)}`]) {
    const html = sanitizeMail(textAsHtml(word), { remotePicture: () => undefined });
    expect(html.replaceAll("<wbr>", "").includes(word)).toBe(true);
  }
});
