/*
 * Feeds small handmade pages to readArticle and compares the text that comes back with what a
 * reader would call the page's content. The pages are of two sorts: those of a manual, whose parts
 * must stay, and those of a site with many articles, where teasers, comments and notices must go.
 * The builders put marked paragraphs into the markup, so that an assertion can tell by a name
 * which part stayed or went. Last come tests of how single elements are written as notes. Many
 * cases are opposites of one another, so a rule that is changed for one has to hold for the
 * others, too.
 */
import { expect, test } from "vitest";
import { readArticle } from "./readArticle";

/**
 * One sentence four times over, on one line and without a break. A name of one sign gives 29 signs
 * a sentence and 116 in all, long enough to stand beside teasers and short notes as real text.
 */
const paragraph = (name: string) =>
  `${name}的要点，是在快要忘记的时候再看一遍，而不是一次看很多遍。`.repeat(4);
/**
 * Gives the text without the title. Since the page is called 手册 here, a heading or a script's
 * title with that word repeats the page's own title, which several cases depend on.
 */
const read = async (body: string) =>
  (await readArticle(Buffer.from(`<html><head><title>手册</title></head><body>${body}</body></html>`))).text;

/**
 * 第1节 to 第8节. They serve as sections of a manual in some tests and as names of other articles in
 * others.
 */
const SECTIONS = Array.from({ length: 8 }, (_, index) => `第${index + 1}节`);
/** A heading in three boxes, as the tools for manuals write it. */
const boxed = (heading: string) =>
  `<div class="titlepage"><div><div><h2><a name="x"></a>${heading}<a href="#x">¶</a></h2></div></div></div>`;

test("a manual keeps all its sections with their headings, and only its navigation goes", async () => {
  // The fourth section has its paragraph twelve times, 1488 signs, more than the paragraphs of the
  // other seven together. A reader that settles on the longest box would lose those seven.
  const sections = SECTIONS.map(
    (name, index) =>
      `<div class="section">${boxed(name)}<p>${paragraph(name).repeat(index === 3 ? 12 : 1)}</p>
       <table><tr><td rowspan="2"><img></td><th>注意</th></tr><tr><td><p>先备份。</p></td></tr></table></div>`,
  );
  const text = await read(
    `<div class="navheader"><a href="/">上一页</a></div><div class="chapter">${sections.join("")}</div>
     <div class="navfooter"><a href="/">下一页</a></div>`,
  );
  expect(text).not.toMatch(/[上下]一页/);
  // Compares whole heading lines in their order, so a ¶ left over from the link in the heading
  // would fail as well as a lost section.
  expect(text.match(/^## .*/gm)).toEqual(SECTIONS.map((name) => `## ${name}`));
  for (const name of SECTIONS) expect(text).toContain(paragraph(name));
  // The table only places a picture beside a note. Its two cells with words have to arrive as
  // paragraphs, once for each of the eight sections, and not as rows with bars.
  expect(text.match(/注意\n\n先备份。/g)).toHaveLength(8);
});

test("a note between the paragraphs stays, whatever its box is called", async () => {
  // The note has the class sidebar, and its text is the same in each section. Neither the name nor
  // the repetition may cost it its place.
  const section = (name: string) =>
    `<div class="section"><p>${paragraph(name)}</p><div class="sidebar"><p>提示：${paragraph("备份")}</p></div>
     <p>${paragraph(name)}</p></div>`;
  const text = await read(SECTIONS.map(section).join(""));
  // 提示： stands once in a note, so eight finds mean that no note was dropped.
  expect(text.match(/提示：/g)).toHaveLength(SECTIONS.length);
});

// Each case has a name, a body and the texts that must be found in the result. Names such as
// comments, print, sidebar and nav stand here on parts that belong to the text, so a name alone is
// no reason to drop a part. The cases also hold what looks like navigation or is very short: a
// list of contents made of links, cells of two signs, a table that is the whole page. In the case
// with code the numbers must go, since the expected block has none between its lines.
test.each([
  [
    "its last section on comments",
    `<div><h1>语法</h1>${["names", "literals", "comments"]
      .map(
        (id) =>
          `<section id="${id}"><h2>${id}</h2><p>${paragraph(id).repeat(id === "comments" ? 2 : 1)}</p></section>`,
      )
      .join("")}</div>`,
    [paragraph("literals"), "## comments", paragraph("comments")],
  ],
  [
    "its contents below a short preface",
    `<div><div><div><h1>手册</h1></div><p>${paragraph("前言")}</p></div>
     <dl>${SECTIONS.map((name) => `<dt><a href="${name}.html">${name}</a></dt>`).join("")}</dl></div>`,
    ["# 手册", paragraph("前言"), ...SECTIONS],
  ],
  [
    "the signatures and short cells of a reference",
    `<div><h1>列表</h1><p>${paragraph("列表")}</p></div>
     <div>${SECTIONS.map((name) => `<div><a href="type.html">Item</a> ${name}()</div><div>见上</div>`).join("")}</div>`,
    [paragraph("列表"), ...SECTIONS.map((name) => `Item ${name}()`)],
  ],
  [
    "paragraphs that are boxes beside a list",
    `<div><div>${paragraph("甲")}</div><div>${paragraph("乙")}</div>
     <div><ul><li>${paragraph("丙")}</li><li>${paragraph("丁")}</li></ul></div><div class="sidebar">${paragraph("戊")}</div></div>`,
    [..."甲乙丙丁戊"].map(paragraph),
  ],
  [
    "the rows of its only table",
    `<table><tbody>${SECTIONS.map((name) => `<tr><td>${name}</td><td>张伟，值班电话 6201</td></tr>`).join("")}</tbody></table>`,
    SECTIONS.map((name) => `| ${name} | 张伟，值班电话 6201 |`),
  ],
  [
    "sections that are called like adverts, in a box with a name, and its code without line numbers",
    `<div class="markdown-body"><section><p>${paragraph("甲").repeat(2)}</p></section>
     <section id="print"><h2>print</h2><p>${paragraph("乙")}</p></section>
     <pre><span class="lineno">1</span>ls\n<span class="lineno">2</span>pwd</pre></div>`,
    ["## print", paragraph("乙"), "```\nls\npwd\n```"],
  ],
  [
    "a heading whose id is a name of menus",
    `<div><p>${paragraph("甲")}</p><h2 id="nav">nav</h2><p>${paragraph("乙")}</p></div>`,
    ["## nav"],
  ],
  [
    "the summary above a box with a name",
    `<h1>手册</h1><p>${paragraph("摘要")}</p><div class="post-content"><p>见<a href="3.html">图</a>。</p><p>${paragraph("甲")}</p></div>`,
    [`${paragraph("摘要")}\n\n见图。`],
  ],
])("a page of a manual keeps %s", async (_, body, texts) => {
  // The link to 2.html sets each body beside a neighbouring page, as in a manual. Whether that
  // link itself arrives is left open here.
  const text = await read(`<div><a href="2.html">下一页</a></div>${body}`);
  // Collects the missing texts instead of checking one by one, so a failure shows which of them
  // were lost.
  expect(texts.filter((each) => !text.includes(each))).toEqual([]);
});

test("the way to the neighbours of a page and the signs behind its terms go, and sentences with such links stay", async () => {
  // Two ways of writing the same navigation: bare links in a centred box, and a line with words
  // between the links and its tags in capitals. The address 3.html returns below in a sentence
  // that must stay, so the address alone cannot decide.
  const ways = `<div align="center"><a href="1.html"><b>PREVIOUS</b></a> <a href="toc.html">CONTENTS</a> <a href="3.html">NEXT</a></div>
    <p>Next: <A HREF="3.html" REL="next">缓存</A>, Up: <a href="toc.html">手册</a></p>`;
  const sections = SECTIONS.map(
    (name) => `<dl><dt>${name}<a href="#x"> ¶</a></dt><dd>${paragraph(name)}</dd></dl>`,
  );
  const text = await read(`${ways}${sections.join("")}<p>详见<a href="3.html">下一章</a>。</p>${ways}`);
  // An exact comparison: it fails if either copy of the navigation leaves a word behind, above or
  // below, or if a term keeps its ¶.
  expect(text).toBe([...SECTIONS.flatMap((name) => [name, paragraph(name)]), "详见下一章。"].join("\n\n"));
});

test("a page may leave out its head", async () => {
  // Calls readArticle itself, because read would write the head that is to be missing. The title
  // must be found all the same, and the heading, which differs from it, stays in the text.
  const page = `<html><title>手册</title><body><h1>备份</h1><p>${paragraph("备份")}</p></body></html>`;
  expect(await readArticle(Buffer.from(page))).toEqual({
    title: "手册",
    text: `# 备份\n\n${paragraph("备份")}`,
  });
});

test("a form around the whole page does not take its text away", async () => {
  // Forms often hold nothing but fields, but this one holds the whole page, so dropping it would
  // leave no text.
  expect(await read(`<form><div><p>${paragraph("通知")}</p></div></form>`)).toBe(paragraph("通知"));
});

test("an article comes without the teasers and comments around it", async () => {
  const teasers = SECTIONS.map(
    (name) => `<li><a href="/${name}">${name}：大家都在看的另一篇文章</a></li>`,
  ).join("");
  // Eight comments of 125 signs make 1000, while the three paragraphs of the article have 384. The
  // longer part is thus the wrong one, and length cannot decide.
  const comments = SECTIONS.map((name) => `<p>${name}楼：${paragraph("评论")}</p>`).join("");
  const text = await read(
    `<div id="page"><div class="content"><h1>怎样记得更牢</h1><div class="text">
       <p>${paragraph("间隔重复")}</p><p>${paragraph("主动回想")}</p><p>${paragraph("交替练习")}</p></div></div>
     <div class="box"><ul>${teasers}</ul></div><div class="comments">${comments}</div></div>`,
  );
  // The last paragraph is the one that goes first if the article is cut short at its end.
  expect(text).toContain(paragraph("交替练习"));
  expect(text).not.toMatch(/大家都在看|评论/);
});

/** A page of a news site: its links lead to the site's other articles. */
const newsPage = (content: string) =>
  `<ul>${SECTIONS.map((name) => `<li><a href="/${name}">${name}：大家都在看的另一篇文章</a></li>`).join("")}</ul>${content}`;
/**
 * Two long paragraphs with one of two signs between them. The short one shows whether a reader
 * drops paragraphs for their length. Some later tests call their own result text, which hides this
 * one there.
 */
const text = `<p>${paragraph("甲")}</p><p>好。</p><p>${paragraph("乙")}</p>`;

// Each content is put behind the eight teasers of newsPage and must give the same three
// paragraphs. The class sidebar-right is on the frame of the article itself and must not remove
// it, while the notice on cookies, the note on following and the lone link at the end have to go.
test.each([
  ["a plain page", `<div class="content">${text}</div>`],
  [
    "boxes for its parts",
    `<article><div><p>${paragraph("甲")}</p></div><div><p>好。</p><p>${paragraph("乙")}</p></div></article>`,
  ],
  ["a frame that is called like what stands beside", `<div class="sidebar-right"><div>${text}</div></div>`],
  [
    "a notice on cookies",
    `<div class="content">${text}</div><div id="cookieNotice"><p>${paragraph("隐私")}</p></div>`,
  ],
  [
    "a heading above other articles at the end",
    `<article>${text}<h3>相关阅读</h3><ul><li><a href="/1">另一篇</a></li></ul></article>`,
  ],
  [
    "notes on following",
    `<article>${text}<div class="wx-follow"><p>扫码关注我们，每天读一篇。</p></div></article>`,
  ],
  [
    "a line that leads to another article of the site",
    `<div class="entry-content">${text}<p><a href="/2">延伸阅读：另一篇文章</a></p></div>`,
  ],
  [
    "a name that summaries of other articles have, too",
    `<div class="entry-content">${text}</div><div><div><a href="/2">另一篇</a><div class="entry-content">另一篇的摘要。</div></div></div>`,
  ],
  [
    "a button without an address, a heading for ears alone and the caption of a picture",
    `<article><h2 class="sr-only">正文</h2>${text}<div class="caption">图一</div><div><a class="button" id="more">展开</a></div></article>`,
  ],
])("an article arrives alone and whole from %s", async (_, content) => {
  // Compares the whole text, so that one line too many fails like one too few.
  expect(await read(newsPage(content))).toBe([paragraph("甲"), "好。", paragraph("乙")].join("\n\n"));
});

test.each(["h1", "h2"])(
  "the summary between an %s with the title and the text belongs to an article, and a note on its author below does not",
  async (level) => {
    // The summary lies two boxes deep in the header, beside a name. Only the summary is expected
    // below: the heading repeats the page's title, and the name is no part of the text.
    const header = `<header><div><${level}>手册</${level}></div><div><div><p>${paragraph("摘要")}</p></div><p>张伟</p></div></header>`;
    // The body repeats its three paragraphs three times, 702 signs, so it outweighs the summary
    // and the note on the author, which have 120 each. The note stands beside the body, outside
    // its box.
    const page = newsPage(
      `<article>${header}<div><div class="article-body">${text.repeat(3)}</div><p>${paragraph("作者")}</p></div></article>`,
    );
    const paragraphs = [paragraph("甲"), "好。", paragraph("乙")];
    // One summary and nine paragraphs. The copies are expected in full, so paragraphs with equal
    // words must not be merged.
    expect(await read(page)).toBe(
      [paragraph("摘要"), ...paragraphs, ...paragraphs, ...paragraphs].join("\n\n"),
    );
  },
);

test("a short notice above a long last line is what arrives", async () => {
  const page = `<div><h1>停水通知</h1><p>明天九点到十二点停水。</p></div><div><p>版权所有 © 2024 朝阳小区物业服务有限公司，保留一切权利。</p></div>`;
  // Asks only that heading and notice arrive together. Whether the last line comes along is left
  // open.
  expect(await read(newsPage(page))).toContain("停水通知\n\n明天九点到十二点停水。");
});

test("a comment that is left open in the head does not take the text away", async () => {
  // A comment in HTML ends at the first closing sign, which here stands behind the word menu. The
  // end of the head and the start of the body are therefore swallowed with it, and the paragraph
  // has to be found without these tags.
  const page = `<html><head><title>手册</title><!-- <link></head><body><!-- menu --><p>${paragraph("甲")}</p></body></html>`;
  expect((await readArticle(Buffer.from(page))).text).toBe(paragraph("甲"));
});

/** As pages have it that a script builds. */
const inData = (data: object) => `<script>window.DATA = ${JSON.stringify(data)};</script>`;
/**
 * The text is in the second entry of the graph, and the first has only a name, so the search may
 * not stop at the first entry.
 */
const described = (articleBody: string) =>
  `<script type="application/ld+json">${JSON.stringify({ "@graph": [{ name: "手册" }, { articleBody }] })}</script>`;

// The same article comes from different places. What the body shows goes before the rest: a
// summary of two signs does not replace it, nor does a text of 1044 signs in the script's data,
// though the article has only 234. Where the body has nothing but the request to turn on scripts,
// the description or the noscript element has to supply the article, and the request must not
// arrive with it.
test.each([
  ["in its body", `<div>${text}</div>`],
  ["in its body, with a summary for search engines", `${described("甲。")}<div>${text}</div>`],
  [
    "for search engines alone",
    `${described(`${paragraph("甲")}\n\n好。\n\n${paragraph("乙")}`)}<p>请打开脚本。</p>`,
  ],
  [
    "in its body, with a longer text in its script's data",
    `<div>${text}</div>${inData({ title: "手册", terms: `<p>${paragraph("丙").repeat(9)}</p>` })}`,
  ],
  ["for readers without scripts", `<div><noscript>${text}</noscript></div><noscript>请打开脚本。</noscript>`],
])("an article arrives that a page has %s", async (_, content) => {
  // Splits at one or more line breaks, so it does not matter how the paragraphs are parted, only
  // that there are these three in this order.
  expect((await read(newsPage(content))).split(/\n+/)).toEqual([paragraph("甲"), "好。", paragraph("乙")]);
});

// Each case has what the body shows, the script's data, and the markup whose reading is expected.
// Data may replace what is shown if it belongs to the page's title or goes on from the shown
// beginning. Otherwise the shown text stays, though the data is longer: with several articles the
// data has 1404 signs against 582, but lacks the last three paragraphs shown. Data packed as a
// string within the data is not opened.
test.each([
  ["an article that stands there alone", "", { title: "手册", content: { html: text } }, text],
  ["an article in place of a footer", "<p>版权所有。</p>", { title: "手册", content: text }, text],
  ["the rest of an article that begins on the page", text, { html: text.repeat(3) }, text.repeat(3)],
  [
    "nothing in place of a short note",
    "<p>明天停水。</p>",
    { note: { title: "手册" }, terms: text },
    "<p>明天停水。</p>",
  ],
  [
    "no comment in place of a short article",
    "<p>明天停水。</p>",
    { title: "手册", content: "<p>明天停水。</p>", comments: [{ content: text }] },
    "<p>明天停水。</p>",
  ],
  [
    "no translation of one",
    "<p>明天停水。</p>",
    { title: "手册", content: "<p>明天停水。</p>", english: text },
    "<p>明天停水。</p>",
  ],
  [
    "no article of several that begin on the page",
    `${text}<p>${paragraph("丙")}</p><p>${paragraph("丁")}</p><p>${paragraph("戊")}</p>`,
    { html: text.repeat(6) },
    `${text}<p>${paragraph("丙")}</p><p>${paragraph("丁")}</p><p>${paragraph("戊")}</p>`,
  ],
  ["no data within data", text, { state: JSON.stringify({ html: text.repeat(3) }) }, text],
])("the data of a page's script gives %s", async (_, shown, data, whole) => {
  // The expected text is itself read from a page without a script, so the cases say which content
  // is chosen and nothing about how it is written.
  expect(await read(`<div>${shown}</div>${inData(data)}`)).toBe(await read(`<div>${whole}</div>`));
});

/**
 * The address begins at the root of the site, like those of the teasers, so the address does not
 * tell a link of the article from a teaser. Encoding keeps Chinese names valid in it.
 */
const link = (text: string) => `<a href="/${encodeURIComponent(text)}">${text}</a>`;
/**
 * The heading differs from the page's title. The class entry-content names the box of the text,
 * which some cases below do without.
 */
const ENTRY = (content: string) =>
  `<div class="post"><h1>教程</h1><div class="entry-content">${content}</div></div>`;

// The other side of the cases on news pages above: links, lists, small boxes and suspicious names
// here belong to the article. A paragraph with a lone link was dropped there, but 教程甲 and 教程乙
// below their introduction must stay. A rule on links that is made stricter or looser has to be
// tried against both tables. Each case lists lines that must arrive, not the whole text.
test.each([
  [
    "a table whose cells are links",
    ENTRY(
      `<table><tr><th>系统</th><th>地址</th></tr><tr><td>${link("Windows")}</td><td>${link("下载")}</td></tr>
      <tr><td>${link("Linux")}</td><td>见说明</td></tr></table>`,
    ),
    ["| 系统 | 地址 |", "| Windows | 下载 |", "| Linux | 见说明 |"],
  ],
  [
    "a list of sites with a note on each",
    ENTRY(
      `<p>常用的站点。</p><ul>${["甲", "乙", "丙"].map((name) => `<li>${link(`站点${name}`)}：${name}</li>`).join("")}</ul>`,
    ),
    ["- 站点甲：甲", "- 站点乙：乙", "- 站点丙：丙"],
  ],
  [
    "tools whose headings are links",
    ENTRY(["甲", "乙"].map((name) => `<h2>${link(`工具${name}`)}</h2><p>${paragraph(name)}</p>`).join("")),
    ["## 工具甲", "## 工具乙"],
  ],
  [
    "a coloured program with its line numbers",
    ENTRY(
      `<figure class="highlight"><table><tr><td class="gutter"><pre>1\n2</pre></td><td class="code"><pre><span class="meta">#include &lt;stdio.h&gt;</span>
<span class="comment">// 主程序</span></pre></td></tr></table></figure><p>${paragraph("甲")}</p>`,
    ),
    ["#include <stdio.h>", "// 主程序"],
  ],
  [
    "a recipe's ingredients in a box of their own",
    ENTRY(`<div><h2>材料</h2><ul><li>鸡蛋 2 个</li><li>面粉 100 克</li></ul></div><p>${paragraph("甲")}</p>`),
    ["- 鸡蛋 2 个", "- 面粉 100 克"],
  ],
  [
    "chapters in a box each",
    ENTRY(`<div><h2>第一章</h2><p>短。</p></div><div><h2>第二章</h2><p>${paragraph("乙")}</p></div>`),
    ["## 第一章", "短。", "## 第二章"],
  ],
  [
    "headings that mark a place",
    ENTRY(
      `<div><h2><a id="a">第一章</a></h2></div><p>${paragraph("甲")}</p><div><a name="b"/><h2>第二章</h2></div><p>${paragraph("乙")}</p>`,
    ),
    ["## 第一章", "## 第二章"],
  ],
  [
    "headings and tables that are called like what stands beside",
    ENTRY(
      `<p>${paragraph("甲")}</p><h2 id="cookie-与-session">Cookie 与 Session</h2><p>${paragraph("乙")}</p>
       <table class="table caption-top"><tr><th>项</th><th>数</th></tr><tr><td>甲</td><td>1</td></tr></table>`,
    ),
    ["## Cookie 与 Session", "| 甲 | 1 |"],
  ],
  [
    "references to other sites, though it names no article",
    `<div>${text}<ul><li><a href="https://example.org/a">原文</a></li></ul></div>`,
    ["- 原文"],
  ],
  [
    "a sentence that names another of its articles",
    ENTRY(`<p>${paragraph("甲")}</p><p>做法见${link("安装教程")}。</p>`),
    ["做法见安装教程。"],
  ],
  [
    "a question and each of its answers",
    `<main>${["问", "答一", "答二"].map((name) => `<div><div class="post-body"><p>${paragraph(name)}</p></div></div>`).join("")}</main>`,
    ["问", "答一", "答二"].map(paragraph),
  ],
  [
    "all leaves of a product's page",
    `<div><div role="tabpanel" class="entry-content a"><p>${paragraph("甲")}</p></div><div role="tabpanel" class="entry-content b">
     <table><tr><th>重量</th><td>2 千克</td></tr><tr><th>颜色</th><td>黑</td></tr></table></div></div>`,
    ["| 重量 | 2 千克 |", "| 颜色 | 黑 |"],
  ],
  [
    "for how many a recipe is",
    ENTRY(
      `<p>${paragraph("甲")}</p><div class="post-meta">张伟</div><div class="recipe-meta-container">4 人份</div>`,
    ),
    ["4 人份"],
  ],
  [
    "the unit below a table",
    ENTRY(
      `<p>${paragraph("甲")}</p><figure><table><tr><th>项</th><th>数</th></tr><tr><td>甲</td><td>1</td></tr></table>
       <figcaption>单位：万元</figcaption></figure>`,
    ),
    ["| 甲 | 1 |", "单位：万元"],
  ],
  [
    "paragraphs that are written as headings",
    ENTRY(`<p>通知：</p><h2>${paragraph("甲")}</h2>`),
    [`## ${paragraph("甲")}`],
  ],
  [
    "a manual's list of its other pages",
    `<article class="md-content__inner md-typeset"><h1>手册</h1><p>${paragraph("甲")}</p>
     <ul><li>${link("安装")}</li><li>${link("备份")}</li></ul><p>${paragraph("乙")}</p></article>`,
    ["- 安装", "- 备份"],
  ],
  [
    "lines that are all links",
    ENTRY(`<p>全部教程：</p>${["甲", "乙"].map((name) => `<p>${link(`教程${name}`)}</p>`).join("")}`),
    ["全部教程：", "教程甲", "教程乙"],
  ],
])("a page arrives with %s, and without the articles around it", async (_, content, lines) => {
  const text = await read(newsPage(content));
  // Each expected line must be a whole line of the result once spaces at its ends are gone. Other
  // lines may stand between them, and their order is not checked.
  expect(text.split("\n").map((line) => line.trim())).toEqual(expect.arrayContaining(lines));
  // The second half looks for a line with nothing but 1, as the column of line numbers beside the
  // program would leave it. It holds for every case, so new contents must not have such a line; a
  // 1 within a table's row does no harm.
  expect(text).not.toMatch(/另一篇文章|^\s*1$/m);
});

// The words above the index are once a short line and once a paragraph of 120 signs. Neither may
// turn the links below into something beside the text. The sign %# names a case by its index.
test.each(["每月更新。", paragraph("索引")])(
  "an index of links is a text, also below the words %#",
  async (words) => {
    const sections = ["入门", "网络"].map(
      (name) =>
        `<section><h2>${name}</h2><ul><li>${link(`${name}教程`)}</li><li>${link(`${name}问答`)}</li></ul></section>`,
    );
    // These links stand in a nav element and must go, while the 32 links in the article stay. Both
    // are lists of links to the same site, so the place makes the difference.
    const others = SECTIONS.map((name) => `<li>${link(name)}</li>`).join("");
    // The two sections return eight times and are expected eight times, with their headings above
    // their own links.
    expect(
      await read(
        `<nav><ul>${others}</ul></nav><article><p>${words}</p>${sections.join("").repeat(8)}</article>`,
      ),
    ).toBe(
      [
        words,
        ...Array(8).fill("## 入门\n\n- 入门教程\n- 入门问答\n\n## 网络\n\n- 网络教程\n- 网络问答"),
      ].join("\n\n"),
    );
  },
);

test("summaries in links to other articles are none of the text", async () => {
  // Heading and summary lie inside the link here. The summaries have 127 signs each, 1016 in all,
  // against 234 of the article, so their length must not win.
  const others = SECTIONS.map(
    (name) => `<a href="/${name}"><h3>${name}</h3><p>摘要：${paragraph(name)}</p></a>`,
  ).join("");
  expect(await read(`<div><div>${text}</div><div>${others}</div></div>`)).not.toContain("摘要");
});

test("a site whose addresses are short because they name their beginning is no manual", async () => {
  // An address without a slash in front is relative: beside the page if there is no base, and at
  // the root of the site if the base says so.
  const others = SECTIONS.map((name) => `<li><a href="${name}.html">${name}：另一篇文章</a></li>`).join("");
  const page = (head: string) =>
    `<html><head>${head}</head><body><ul>${others}</ul><div>${text}</div></body></html>`;
  // Both pages are alike but for the base element. Promise.all keeps the order, so the first
  // result is the one with a base.
  const [site, manual] = await Promise.all(
    ['<base href="https://example.com/">', ""].map((head) => readArticle(Buffer.from(page(head)))),
  );
  expect(site?.text).not.toContain("另一篇文章");
  // Without a base the links lead to neighbours of the page, as in a manual, and its list of them
  // is kept as contents.
  expect(manual?.text).toContain("另一篇文章");
});

test("summaries of other articles and a text in bare lines do not confuse it", async () => {
  // Here the summary stands beside the link and not in it, cut to 60 signs, so it cannot be known
  // by being part of a link.
  const others = SECTIONS.map(
    (name) =>
      `<div><a href="/2024/${name}">${name}：大家都在看的另一篇文章</a><div>摘要：${paragraph(name).slice(0, 60)}</div></div>`,
  ).join("");
  // Breaks part the lines, and there is no paragraph element to count. The mark 正文 opens each of
  // them and stands nowhere else on the page.
  const lines = SECTIONS.map((name) => `正文${paragraph(name)}`).join("<br><br>");
  // The ids x1 and x2 say nothing of their boxes, so the choice has to come from what is in them.
  const text = await read(
    `<div><div id="x1"><h1>报道</h1><div>${lines}</div></div><div id="x2">${others}</div></div>`,
  );
  expect(text.match(/正文/g)).toHaveLength(SECTIONS.length);
  expect(text).not.toMatch(/摘要|另一篇/);
});

// Each case has markup and its exact notes. A rowspan is marked by 〃 in the row below, a colspan
// leaves empty cells, and a table within a cell takes the wide bar ｜, since the usual one would
// end the cell. A space before # keeps plain text from becoming a heading. Bold words become a
// heading on a line of their own, but not as a link, behind other words, or where there is just
// one such line. Raised digits get their own signs, and letters do not: 10³, but 1st.
test.each([
  [
    "code between the steps of a list",
    "<ol><li><p>运行：</p><pre># 备份\n\nls</pre></li><li>完成<ul><li>甲</li></ul></li></ol>",
    "1. 运行：\n\n```\n# 备份\n\nls\n```\n\n2. 完成\n  - 甲",
  ],
  [
    "code whose lines are boxes",
    "<pre><div>if a:</div><div></div><div>  b</div></pre>",
    "```\nif a:\n\n  b\n```",
  ],
  [
    "code below its language, with each line on its own",
    "<pre><div>python复制代码</div><code>if a:</code><code>  b\n</code><code>c</code></pre>",
    "```\nif a:\n  b\nc\n```",
  ],
  ["words within code", "<pre>$ <code>make</code> <code>all</code></pre>", "```\n$ make all\n```"],
  ["text that looks like a heading", "<p># 不是标题</p>", " # 不是标题"],
  [
    "what is only indented",
    "<blockquote><div><pre>ls</pre></div></blockquote><blockquote><p>引文</p></blockquote>",
    "```\nls\n```\n\n> 引文",
  ],
  [
    "merged cells",
    `<table><tr><th rowspan="2">组</th><th colspan="2">选项</th><th>说明</th></tr><tr><td>长</td><td>短</td><td>一行</td></tr>
     <tr><td colspan="3">全部</td><td>末列</td></tr></table>`,
    "| 组 | 选项 |  | 说明 |\n| --- | --- | --- | --- |\n| 〃 | 长 | 短 | 一行 |\n| 全部 |  |  | 末列 |",
  ],
  [
    "a table within a cell",
    `<table><tr><th>组</th><th>人</th></tr><tr><td>甲</td><td>
     <table><tr><td>张</td><td>正</td></tr><tr><td>李</td><td>副</td></tr></table></td></tr></table>`,
    "| 组 | 人 |\n| --- | --- |\n| 甲 | ｜ 张 ｜ 正 ｜ ｜ 李 ｜ 副 ｜ |",
  ],
  [
    "a list with nothing ticked off",
    "<table><tr><td>事项</td><td>完成</td></tr><tr><td>买菜</td><td></td></tr></table>",
    "| 事项 | 完成 |\n| --- | --- |\n| 买菜 |  |",
  ],
  [
    "a table whose foot is written first",
    `<table><thead><tr><th>项</th><th>数</th></tr></thead><tfoot><tr><td>合计</td><td>1</td></tr></tfoot>
     <tr><td>甲</td><td>1</td></tr></table>`,
    "| 项 | 数 |\n| --- | --- |\n| 甲 | 1 |\n| 合计 | 1 |",
  ],
  [
    "an entry of a forum, which a table places beside its author",
    "<table><tr><td rowspan=2>张伟</td><td>先备份。<pre>ls\npwd</pre></td></tr><tr><td></td></tr><tr><td></td><td>三楼</td></tr></table>",
    "张伟\n\n先备份。\n\n```\nls\npwd\n```\n\n三楼",
  ],
  [
    "a list that goes on behind something else",
    '<ol><li>甲</li></ol><p>注意。</p><ol start="2"><li>乙</li></ol>',
    "1. 甲\n\n注意。\n\n2. 乙",
  ],
  [
    "raised numbers and formulas",
    `<p>10<sup>3</sup> 与 10<sup>-6</sup>，第 1<sup>st</sup>，<span class="katex"><math><mi>x</mi><mn>2</mn>
     <annotation encoding="application/x-tex">x^2</annotation></math><span>x2</span></span>。</p>`,
    "10³ 与 10⁻⁶，第 1st，x^2。",
  ],
  ["a deep heading", "<h6>细节</h6>", "#### 细节"],
  [
    "questions in bold type on lines of their own",
    `<p><a href="#1"><b>怎样备份？</b></a></p><a name="1"><b>怎样<br>备份？</b></a><br>每天一次。<b>够吗？</b>
     <p><strong><b>多久？</b></strong></p><p>一小时。</p><p><b>问：要不要钱</b><br>不要。</p>`,
    "怎样备份？\n\n#### 怎样 备份？\n\n每天一次。够吗？\n\n#### 多久？\n\n一小时。\n\n#### 问：要不要钱\n\n不要。",
  ],
  ["the title of a single note", "<p><b>够吗？</b></p><p>够。</p>", "够吗？\n\n够。"],
])("the note dialect reads %s as it was meant", async (_, html, text) => {
  const before = paragraph("前文");
  // The markup stands between long paragraphs, so that the page has enough text around it, and the
  // comparison also covers its borders: one blank line above and below, and nothing run into its
  // neighbours.
  expect(await read(`<p>${before}</p><p>${before}</p>${html}<p>${before}</p>`)).toBe(
    `${before}\n\n${before}\n\n${text}\n\n${before}`,
  );
});
