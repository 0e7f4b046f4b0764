/*
 * Draws Markdown to static markup and compares either its elements or the depths of its list rows.
 * The cases pin down input that is unfinished, oddly spaced or unevenly indented.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { AnswerMarkdown } from "./markdown";

/** The elements of an answer, without their looks and their frames. */
const drawn = (text: string) =>
  renderToStaticMarkup(<AnswerMarkdown text={text} />).replace(/ class="[^"]*"|<\/?div[^>]*>/g, "");

// Several inputs set a recognised form beside a near miss that stays text, such as "# 一" and "#紧".
// The fourth leaves its last fence open, and the rest becomes code.
test.each([
  ["# 一\r\n#### 四\n\n##### 五\n#紧", "<h2>一</h2><h4>四</h4><p>##### 五</p><p>#紧</p>"],
  [" ----- \n- - -\n  7) 七", "<hr/><span>•</span><p>- -</p><span>7.</span><p>七</p>"],
  ["> 引\n>紧", "<blockquote>引</blockquote><p>&gt;紧</p>"],
  [
    "```js\n# 码\n```\n后\n```\n- 未完",
    "<pre><code># 码</code></pre><p>后</p><pre><code>- 未完</code></pre>",
  ],
  [
    "1. 装\n   ```sh\n   # 码\n     - a\n   ```\n2. 跑",
    "<span>1.</span><p>装</p><pre><code># 码\n  - a</code></pre><span>2.</span><p>跑</p>",
  ],
  ["**粗** `a`b` **a*b**", "<p><strong>粗</strong> <code>a</code>b` **a*b**</p>"],
])("%j", (text, elements) => expect(drawn(text)).toBe(elements));

test("rows lie below the row that they belong to, however a model indents them", () => {
  const text = "1. 零\n   - 一\n\n      - 二\n     说明\n2. 零\n\t- 一\n正文\n  - 零";
  // Picks out paddings and the last sign of each text in document order, so a depth stands before
  // its row. A sign without a padding before it lies at depth 0.
  const depths = renderToStaticMarkup(<AnswerMarkdown text={text} />).match(
    /padding-left:[^"]*|[零一二明文](?=<)/g,
  );
  expect(depths?.join(" ").replaceAll("padding-left:", "")).toBe(
    "零 1.5rem 一 3rem 二 3rem 明 零 1.5rem 一 文 零",
  );
});
