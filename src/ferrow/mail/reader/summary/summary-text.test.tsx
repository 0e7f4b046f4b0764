/*
 * Renders summaries to static markup and compares the elements, mainly for bold text next to
 * Chinese letters and punctuation.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { SummaryText } from "./SummaryText";

/**
 * Drops classes and the div and p tags; "pre" stays, since the pattern needs a word's end after
 * "p".
 */
const drawn = (markdown: string) =>
  renderToStaticMarkup(<SummaryText markdown={markdown} />).replace(
    / class="[^"]*"|<\/?(div|p)\b[^>]*>/g,
    "",
  );

// Asterisks in a masked phone number or in code must come out untouched, without added blanks.
test.each([
  ["**主题**：差旅", "<strong>主题</strong>：差旅"],
  ["**主题：**差旅**报销**单", "<strong>主题：</strong>差旅<strong>报销</strong>单"],
  ["见**《合同》**第3条", "见<strong>《合同》</strong>第3条"],
  ["***重要***", "<em><strong>重要</strong></em>"],
  ["电话 138****1234", "电话 138****1234"],
  ["`**a：**b`", "<code>**a：**b</code>"],
  ["```\n**a：**b\n```", "<pre>**a：**b</pre>"],
])("%j", (markdown, elements) => expect(drawn(markdown)).toBe(elements));
