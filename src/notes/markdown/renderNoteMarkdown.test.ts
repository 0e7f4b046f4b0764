/*
 * Pins down the exact HTML of the note renderer, its agreement with `mayShowOutsidePicture`, and
 * its running time on hostile-length input. Small helpers build the expected links, tags and list
 * lines, so the table rows show only what differs. The rows also fix how rules combine, such as
 * emphasis around a link or code that keeps its signs.
 */
import { mayShowOutsidePicture } from "common/mayShowOutsidePicture";
import { expect, test } from "vitest";
import { renderNoteMarkdown } from "./renderNoteMarkdown";

/**
 * The helper escapes nothing, so a row must pass `&amp;` where the output has it. Without `text`
 * the address is its own label, as for a bare address.
 */
const link = (href: string, text = href) =>
  `<a href="${href}" target="_blank" rel="noopener noreferrer">${text}</a>`;
/**
 * The inner span holds the sign and the first letter, which must stay on one line: "#part" gives
 * "#p" and then "art".
 */
const tag = (text: string) =>
  `<span class="note-hashtag"><span>${text.slice(0, 2)}</span>${text.slice(2)}</span>`;
const item = (kind: string, marker: string, text: string) =>
  `<div data-note-list-item="${kind}"><span>${marker}</span><span>${text}</span></div>`;
const noteLink = (id: number, text: string) =>
  `<button type="button" data-note-link-id="${id}">${text}</button>`;

// Each row is Markdown and its whole HTML. Unfinished or refused markup has rows too, because it
// must come out as text: an image with an `ftp:` address stays as typed, and "#" alone becomes no
// heading.
test.each([
  ['It\'s <b>"ok"</b> &amp;', "It&#39;s &lt;b&gt;&quot;ok&quot;&lt;/b&gt; &amp;amp;"],
  [
    "```js\nlet a = '1';\n```\n完",
    '<pre class="note-line-end"><code>let a = &#39;1&#39;;</code></pre><br />完',
  ],
  ["```abc```", "<pre><code></code></pre>"],
  ["```\n没有结尾 **粗**", "```<br />没有结尾 <strong>粗</strong>"],
  ["`**x**` #a", `<code>**x**</code> ${tag("#a")}`],
  ["`![](/uploads/a.png)`", "<code>![](/uploads/a.png)</code>"],
  ["![*猫*](/uploads/a.png)", '<img src="/api/notes/images/a.png" alt="*猫*" loading="lazy" />'],
  ["![x](ftp:a.png) ![x](/files/a.png)", "![x](ftp:a.png) ![x](/files/a.png)"],
  ["[图](/uploads/a.pdf)", link("/api/notes/images/a.pdf", "图")],
  ["见 https://a.cn/b?c=1&d，记得看", `见 ${link("https://a.cn/b?c=1&amp;d")}，记得看`],
  ["**[文档](https://a.cn/x_(1))**，", `<strong>${link("https://a.cn/x_(1)", "文档")}</strong>，`],
  ["[https://a.cn](https://a.cn) [a](/b)", `${link("https://a.cn")} [a](/b)`],
  ["https://a.cn/p#part", link("https://a.cn/p#part", `https://a.cn/p${tag("#part")}`)],
  ["[[note:12]] [[note:12|读书笔记]]", `${noteLink(12, "笔记 #12")} ${noteLink(12, "读书笔记")}`],
  ["[[note:5|https://a.cn/x]]", noteLink(5, "https://a.cn/x")],
  ["#读书/小说 #🍎 #a+b", `${tag("#读书/小说")} #🍎 ${tag("#a")}+b`],
  [
    "# 标题\n#### 四级\n##### 五级\n#\n正文",
    "<h1>标题</h1><br /><h4>四级</h4><br />##### 五级<br />#<br />正文",
  ],
  ["> 摘录 **重点**", "<blockquote>摘录 <strong>重点</strong></blockquote>"],
  ["*强调* a*b*c ~~删~~", "<em>强调</em> a*b*c <del>删</del>"],
  [
    "牛奶*2，鸡蛋*10\n* 苹果 2*3 斤，[*红*](https://a.cn/a*b)",
    `牛奶*2，鸡蛋*10<br />${item("unordered", "•", `苹果 2*3 斤，${link("https://a.cn/a*b", "<em>红</em>")}`)}`,
  ],
  ["---\n***\n_ _", "<hr /><br /><hr /><br />_ _"],
  ["  - 子项\n1) 一", `${item("unordered", "•", "子项")}<br />${item("ordered", "1.", "一")}`],
])("%j", (markdown, html) => {
  // Compares the complete string, so a changed order of attributes or a lost `<br />` fails as
  // well.
  expect(renderNoteMarkdown(markdown)).toBe(html);
});

// The odd rows put a fence, a backslash or the renderer's own two mark characters into an image,
// and each still shows a picture. An uploaded file is served from the site's own path, and `![1,
// 2]` has no address after it, so those two give false.
test.each([
  ["![图](https://a.cn/b.png)", true],
  ["![图 ```]```](https://a.cn/b.png)", true],
  ["![图\\](https://a.cn/b.png)", true],
  ["!\uFDD0[图]\uFDD1(https://a.cn/b.png)", true],
  ["![图](/uploads/a.png) [文档](https://a.cn/b)", false],
  ["if (![1, 2].includes(a)) 见 [文档](https://a.cn/b)", false],
])("a picture of another site is known before it is shown: %j", (markdown, isShown) => {
  // Both answers are compared at once, so a failure shows which of the two went astray. An outside
  // picture is recognised by its `src` starting with `https:`.
  expect([renderNoteMarkdown(markdown).includes('src="https:'), mayShowOutsidePicture(markdown)]).toEqual([
    isShown,
    isShown,
  ]);
});

test("half-open Markdown of two hundred thousand characters does not hold the page up", () => {
  // `cpuUsage` counts in microseconds, so the division below gives milliseconds: the limit is
  // eight seconds of processor time for all the inputs together.
  const before = process.cpuUsage();
  for (const open of [
    "![",
    "[",
    "[[note:1|",
    "```a",
    "`",
    "**",
    "*a ",
    "~~",
    "![a](b",
    "> ",
    "- ",
    "#",
    " ",
  ]) {
    // `repeat` drops the fraction of its count: the 9 characters of "[[note:1|" go in 22,222
    // times, which makes 199,998 characters. None of the brackets, fences or signs is properly
    // closed by text of its own, which makes a pattern search far ahead from many starting points.
    renderNoteMarkdown(open.repeat(200_000 / open.length));
  }
  // Its own work alone, however busy the machine is. Quadratic patterns need far more.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(8000);
});
