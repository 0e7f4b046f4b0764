/*
 * Checks how note Markdown becomes HTML, by tables of input and expected output. They go from
 * whole blocks to signs within a line, then to lines whose loose signs are hidden beforehand, and
 * end with pictures from other sites. All but the last table compare through `read`, so their
 * expected HTML leaves out the attributes it strips.
 */
import { mayShowOutsidePicture } from "common/mayShowOutsidePicture";
import { describe, expect, test } from "vitest";
import { markdownToHtml } from "./markdownToHtml";
import { hideText } from "./markup-in-text";

/** The HTML without what only tells the editor how to treat an element. */
const read = (markdown: string) =>
  markdownToHtml(markdown)
    .replace(/ (?:contenteditable="false"|target="_blank"|rel="noreferrer"|class="[^"]+")/g, "")
    .replaceAll(' data-note-task="true"', " task");

// The rows also fix where a block ends: a blank line closes a list, and the "2. b" behind it opens
// a new one that starts at 2.
describe("blocks", () => {
  // "- a | b" heads a table because tables are tried before lists. Body rows take the header's
  // width: "1 | 2 | 3" loses its 3, and "| 4" gains an empty cell. Three backquotes do not close a
  // fence of four, and an unclosed fence runs to the end.
  test.each([
    [" \n\n", "<p><br></p>"],
    ["#### a\n##### b\n#c", "<h4>a</h4><p>##### b</p><p>#c</p>"],
    ["甲\n---", "<p>甲</p><hr>"],
    ["* a\n+ b\n- c", "<ul><li>a</li><li>b</li><li>c</li></ul>"],
    ["3. a\n4. b", '<ol start="3"><li>a</li><li>b</li></ol>'],
    ["1. a\n3. b", '<ol><li>a</li><li value="3">b</li></ol>'],
    ["- a\n  - b\n    1. c\n- d", "<ul><li>a<ul><li>b<ol><li>c</li></ol></li></ul></li><li>d</li></ul>"],
    ["1. a\n\n2. b", '<ol><li>a</li></ol><ol start="2"><li>b</li></ol>'],
    [
      "- a\n- [X] b\n  - [ ] c",
      '<ul><li>a</li></ul><div task><input type="checkbox" checked><span>b</span></div><p>  - [ ] c</p>',
    ],
    ["> a\n> b\n>\n> c", "<blockquote>a<br>b</blockquote><p>&gt;</p><blockquote>c</blockquote>"],
    ["````js\n```\n<b>\n````\n后", '<pre data-language="js">```\n&lt;b&gt;</pre><p>后</p>'],
    ["```\na\n\n- b", "<pre>a\n\n- b</pre>"],
    [
      "- a | b\n--- | ---\n1 | 2 | 3\n| 4\n后",
      "<table><thead><tr><th>- a</th><th>b</th></tr></thead><tbody><tr><td>1</td><td>2</td></tr><tr><td>4</td><td></td></tr></tbody></table><p>后</p>",
    ],
    ["a | b\n| --- |", "<p>a | b</p><p>| --- |</p>"],
    [
      "| x\\|y | z |\n| --- | --- |",
      "<table><thead><tr><th>x|y</th><th>z</th></tr></thead><tbody></tbody></table>",
    ],
    [
      "| **x**<br>y | \\<br> |\n| --- | --- |",
      "<table><thead><tr><th><strong>x</strong><br>y</th><th>&lt;br&gt;</th></tr></thead><tbody></tbody></table>",
    ],
  ])("%j", (markdown, html) => expect(read(markdown)).toBe(html));
});

// Each input is a single line that begins no other block, so one paragraph is put around every
// expected text.
describe("text in a line", () => {
  // A backslash goes only where it matters. "C:\*.txt" reads the same without it, so it is text
  // and stays; "牛奶\*2，鸡蛋\*10" would read differently, so both backslashes are taken away. Links
  // and pictures with a refused address stay as typed.
  test.each([
    [
      "***a*** **b** *c* ~~d~~ `**e**`",
      "<strong><em>a</em></strong> <strong>b</strong> <em>c</em> <s>d</s> <code>**e**</code>",
    ],
    [
      "很*重*要，**重点：**后 2*3*4 a * b * c **2*3**",
      "很<em>重</em>要，<strong>重点：</strong>后 2*3*4 a * b * c <strong>2*3</strong>",
    ],
    [
      "*a***b***c* *注：价格**含税**",
      "<em>a</em><strong>b</strong><em>c</em> *注：价格<strong>含税</strong>",
    ],
    ["张**，李**，138****5678，**王**五", "张**，李**，138****5678，<strong>王</strong>五"],
    ["请看**《合同》第3条**（附件）", "请看<strong>《合同》第3条</strong>（附件）"],
    ["138\\*\\*\\*\\*5678，**急**", "138****5678，<strong>急</strong>"],
    ["张\\*\\*，李\\*\\*", "张**，李**"],
    ["牛奶\\*2，鸡蛋\\*10", "牛奶*2，鸡蛋*10"],
    ["C:\\*.txt", "C:\\*.txt"],
    ["\\\\server\\share", "\\\\server\\share"],
    ["*a", "*a"],
    ["**a", "**a"],
    ["***", "***"],
    ["`a", "`a"],
    [
      '[**纪要**](https://a.b/?x="1"&y)，后',
      '<a href="https://a.b/?x=&quot;1&quot;&amp;y"><strong>纪要</strong></a>，后',
    ],
    ["[a](mailto:x@y.z) [b](/todos)", '<a href="mailto:x@y.z">a</a> <a href="/todos">b</a>'],
    [
      "[a](javascript:alert) [b](//x.y) ![c](data:image/png;base64,AA) ![d](mailto:x@y.z)",
      "[a](javascript:alert) [b](//x.y) ![c](data:image/png;base64,AA) ![d](mailto:x@y.z)",
    ],
    [
      "![图](/uploads/a.png)",
      '<img src="/api/notes/images/a.png" data-note-image-url="/uploads/a.png" alt="图">',
    ],
    [
      "[📎 报告.pdf](attachment:12) [📎 x](attachment:abc)",
      '<span data-note-attachment-id="12" data-note-attachment-name="报告.pdf" data-note-attachment-mime="">📎 报告.pdf</span> [📎 x](attachment:abc)',
    ],
    [
      "[\\[Bug\\] 白屏](/todos) [［Bug］](/todos)",
      '<a href="/todos">[Bug] 白屏</a> <a href="/todos">［Bug］</a>',
    ],
    ["[[note:7|会议]] <img>", "[[note:7|会议]] &lt;img&gt;"],
  ])("%j", (markdown, html) => expect(read(markdown)).toBe(`<p>${html}</p>`));
});

test.each([
  ["这很*重要*。改到~~周三~~周四", "这很<em>重要</em>。改到<s>周三</s>周四"],
  ["共*2件*，*3箱*", "共<em>2件</em>，<em>3箱</em>"],
  ["牛奶*2，鸡蛋*10，枣*3", "牛奶*2，鸡蛋*10，枣*3"],
  ["牛奶*2盒，很*重要*", "牛奶*2盒，很<em>重要</em>"],
  ["李**（组员）：*重要*，138****5678", "李**（组员）：<em>重要</em>，138****5678"],
  ["文件*.txt和*.md，*^_^*", "文件*.txt和*.md，*^_^*"],
  ["必填\\*，很*重要*，选填\\*", "必填*，很<em>重要</em>，选填*"],
  ["\\\\server\\share，牛奶*2，鸡蛋*10", "\\\\server\\share，牛奶*2，鸡蛋*10"],
])("a line of a cloud note that its HTML does not know: %j", (line, html) =>
  expect(read(hideText(line))).toBe(`<p>${html}</p>`),
);

// An uploaded picture is shown from the site's own path, so the https link beside it does not
// count. "![注]" has no address right behind it and is no picture, whereas an escaped bracket in
// the label does not end it.
test.each([
  ["![图]( https://a.b/c.png )", true],
  ["![图\\]](https://a.b/c.png)", true],
  ["| `a | ![图\\]](https://a.b/c.png) | b` |\n| --- | --- | --- |", true],
  ["![图](/uploads/a.png) [文档](https://a.b/c)", false],
  ["太好了![注]，见 [文档](https://a.b/c)", false],
])("a picture of another site is known before it is shown: %j", (markdown, isShown) => {
  // Both answers are compared at once, so the check and the reader cannot drift apart on these
  // rows.
  expect([markdownToHtml(markdown).includes('src="https:'), mayShowOutsidePicture(markdown)]).toEqual([
    isShown,
    isShown,
  ]);
});
