/** What a copy carries. */
export interface Clipboard {
  /**
   * Where a copy has other forms too, the expected result follows this one: the first case also
   * carries plain text and a picture, yet its heading, list and table are saved and no picture is.
   */
  html?: string;
  /**
   * Stands alone in two cases. Its line breaks split a list item, so "乙\n丙" pasted into "- 甲"
   * gives "- 甲乙" and "- 丙", but stay inside a paragraph.
   */
  text?: string;
  /** No test can put a file on the real clipboard. */
  file?: [name: string, type: string];
}

/**
 * Line breaks in this source matter, so don't reflow it: one between Chinese signs has to vanish
 * ("项目计划"), one between English words has to become a space ("Bold text here"). List items are
 * plain paragraphs whose depth stands in `level1` or `level2` of the style, and whose typed
 * marker, "1." or "·", must not be saved as text. The caption becomes a paragraph, and two
 * paragraphs in a cell are joined by `<br>`.
 */
const WORD = `<html xmlns:o="urn:schemas-microsoft-com:office:office"><style>p{margin:0}</style><body><h1>项目
计划<o:p></o:p></h1><p class=MsoNormal>第一段在源码里
换行<b>Bold text
here</b></p>
<p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><![if !supportLists]><span><span style='mso-list:Ignore'>1.<span>&nbsp; </span></span></span><![endif]>第一项</p>
<p class=MsoListParagraph style='mso-list:l0 level2 lfo1'><span style='mso-list:Ignore'>·<span>&nbsp; </span></span>子项</p>
<p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>2.<span>&nbsp; </span></span>第二项</p>
<p class=MsoNormal><o:p>&nbsp;</o:p></p>
<table><caption>表一</caption><tr><td>
  <p>甲</p>
</td><td><p>乙</p><p>丙</p></td></tr><tfoot><tr><td>1</td><td>2</td></tr></tfoot></table></body></html>`;

/**
 * The outer `<b>` has normal weight and must not make everything bold; the weight of 700 on a span
 * does. The colour is dropped. The inner list lies directly in the outer one, not in an item, and
 * is still saved beneath "一".
 */
const GOOGLE = `<meta charset="utf-8"><b style="font-weight:normal"><p><span style="color:#000000;font-weight:700">粗</span><span style="color:#c00000">红</span></p><br><ul><li><p>一</p></li><ul><li><p>二</p></li></ul></ul></b>`;

/**
 * Two shapes of code. In the first each line is a `<div>` and a `<br>` between them stands for the
 * empty line. In the second the label "js" and the button's text must stay out of the saved block.
 * Indentation survives in both.
 */
const CODE = `<div style="font-family: monospace;white-space: pre;"><div><span>def f():</span></div><br><div><span>    return 1</span></div></div>
<pre><div>js<button>复制</button></div><div><code class="language-js"><span>a();</span>\n  b();\n</code></div></pre>`;

/**
 * Under `pre-wrap` a line break counts, and "1." after it is saved escaped, so that it doesn't
 * turn into a list. The inner span returns to normal white space, where the break in "再见"
 * vanishes. The last span, with `pre` and two lines, is saved as a code block.
 */
const CHAT = `<p style="white-space: pre-wrap;">你好：\n1. 甲</p><p style="white-space: pre-wrap;"><span style="white-space: normal;">再
见</span></p><span style="white-space: pre;">if x:\n    y()</span>`;

/**
 * Checkboxes in three positions: in a label beside the text, inside the item's paragraph, and in
 * labels outside any list. Each becomes a task, `[x]` if checked. Tasks and plain items are saved
 * as separate lists, so the nesting is lost and "葱" ends at the top level. The heading's weight
 * adds no bold marks.
 */
const TASKS = `<h2 style="font-weight: 600;">清单</h2><ul><li>项<ul><li><label><input type="checkbox" checked><span></span></label><div><p>洗<b>米</b></p></div></li></ul></li>
<li><p><input type="checkbox"> 切菜</p><ul><li>葱</li></ul></li></ul><label><input type="checkbox" checked><span>做饭</span></label><label><input type="checkbox"><span>买菜</span></label>`;

/** As the cards of quick notes show a text. */
const SHOWN = `见<button data-note-link-id="5">别的</button><br><div data-note-list-item="ordered"><span>3.</span><span>三</span></div><br><div data-note-list-item="ordered"><span>4.</span><span>四</span></div><br><div data-note-list-item="unordered"><span>•</span><span>甲</span></div><br>完`;

/**
 * The text of a formula comes from `alttext` in the first, from the content in the second, and
 * from the annotation in the third, whose drawn copy "ba" must not appear as well. The doubled
 * backslash is one in the string.
 */
const FORMULAS = `<p>能量 <math alttext="E=mc^2"><mi>E</mi></math>，<math><mi>y</mi></math> 与 <span class="katex"><span><math><mfrac><mi>a</mi><mi>b</mi></mfrac><annotation>\\frac{a}{b}</annotation></math></span><span>ba</span></span>。</p>`;

/** What is pasted into a document, and what is saved then. */
export const PASTES: [value: string, at: string, clipboard: Clipboard, markdown: string][] = [
  [
    "前后",
    "p",
    { html: WORD, text: "项目计划", file: ["image.png", "image/png"] },
    "前后\n\n# 项目计划\n\n第一段在源码里换行**Bold text here**\n\n1. 第一项\n  - 子项\n2. 第二项\n\n表一\n\n| 甲 | 乙<br>丙 |\n| --- | --- |\n| 1 | 2 |",
  ],
  ["", "p", { html: GOOGLE }, "**粗**红\n\n- 一\n  - 二"],
  [
    "",
    "p",
    { html: "<div>你好，<div><br></div><div>请看<a href='/todos'>这里</a></div><div>谢谢</div></div>" },
    "你好，\n\n请看[这里](/todos)\n\n谢谢",
  ],
  ["", "p", { html: CODE }, "```\ndef f():\n\n    return 1\n```\n\n```\na();\n  b();\n```"],
  ["", "p", { html: CHAT }, "你好：\n1\\. 甲\n\n再见\n\n```\nif x:\n    y()\n```"],
  [
    "",
    "p",
    { html: TASKS },
    "## 清单\n\n- 项\n\n- [x] 洗**米**\n\n- [ ] 切菜\n\n- 葱\n\n- [x] 做饭\n\n- [ ] 买菜",
  ],
  ["", "p", { html: SHOWN }, "见别的\n\n3. 三\n4. 四\n\n- 甲\n\n完"],
  ["", "p", { html: FORMULAS }, "能量 E=mc^2，y 与 \\frac{a}{b}。"],
  ["共", "p", { html: "<table>\n<tr>\n<td>1,200</td>\n</tr>\n</table>" }, "共1,200"],
  ["", "p", { html: "<table><tr><td>一</td></tr></table><table><tr><td>二</td></tr></table>" }, "一\n\n二"],
  ["甲", "p", { html: "<p>乙<b>丙</b></p><script>丁</script>" }, "甲乙**丙**"],
  [
    "",
    "p",
    { html: "<blockquote><p>甲</p><p>乙</p></blockquote><article>丙</article><section>丁</section>" },
    "> 甲\n> 乙\n\n丙\n\n丁",
  ],
  ["- 甲", "li", { html: "<ul><li>乙</li><li>丙</li></ul>" }, "- 甲\n- 乙\n- 丙"],
  ["- 甲\n- 丁", "li", { text: "乙\n丙" }, "- 甲乙\n- 丙\n- 丁"],
  ["甲", "p", { text: "a\r\nb" }, "甲a\nb"],
  ["[甲](/todos)", "a", { html: "<a href='/notes'>乙</a><b>丙</b>" }, "[甲乙**丙**](/todos)"],
  [
    "",
    "p",
    {
      html: "<a href='/todos'>[Bug] 登录页白屏 <b>[P1]</b> C:\\</a> <a href='/notes'>［宽］<code>a[0]</code></a>",
    },
    "[\\[Bug\\] 登录页白屏 **\\[P1\\]** C:\\\\](/todos) [［宽］`a［0］`](/notes)",
  ],
  ["```\na\n```", "pre", { html: "<p>b <b>c</b></p><p>d</p>" }, "```\nab c\nd\n```"],
  ["```\na\n```", "pre", { html: "b\n  c", text: "b\n  c" }, "```\nab\n  c\n```"],
  [
    "# 题",
    "h1",
    { html: "<table><tr><td colspan=2>合并<td>丙<tr><td rowspan=2>甲<td>1<td>2<tr><td>3<td>4</table>" },
    "# 题\n\n| 合并 |  | 丙 |\n| --- | --- | --- |\n| 甲 | 1 | 2 |\n|  | 3 | 4 |",
  ],
  ["甲", "p", { html: "<table><tr><td>一格</td></tr></table>" }, "甲一格"],
  ["| a |  |\n| --- | --- |", "th", { html: "<p>b</p><p>c</p>" }, "| ab<br>c |  |\n| --- | --- |"],
  [
    "- 甲\n  - 乙\n- 丙",
    "li li",
    { html: "<table><tr><td>1<td>2</table><hr><li>丁<ul><li>戊</ul>己" },
    "- 甲\n  - 乙\n\n| 1 | 2 |\n| --- | --- |\n\n---\n\n- 丁\n  - 戊\n- 己\n\n- 丙",
  ],
  ["- [x] 甲", "span", { html: "<p>乙</p><h2>丙</h2>" }, "- [x] 甲\n\n乙\n\n## 丙"],
  [
    "",
    "p",
    { html: "<a href='/todos'><img src='https://a.b/c.png'>甲</a><code>乙<a href='/notes'>丙</a></code>" },
    "![](https://a.b/c.png)[甲](/todos)`乙`[`丙`](/notes)",
  ],
];
