import { expect, test } from "vitest";
import { pageText } from "./page-text";

const GBK = Buffer.concat([Buffer.from('<meta charset="gbk"><p>'), Buffer.from([0xd6, 0xd0, 0xce, 0xc4])]);

test.each([
  [
    "<title>题</title><script>a<b</script><!-- x --><p>1 &lt; 2 &#x4e2d;&#25991;<b>粗</b></p>",
    "题\n1 < 2 中文粗",
  ],
  [GBK, "中文"],
  [`正文${"<script ".repeat(200_000)}`, "正文"],
])("a page is read as its words, case %#", (page, words) => {
  expect(pageText(Buffer.from(page), "text/html")).toBe(words);
});
