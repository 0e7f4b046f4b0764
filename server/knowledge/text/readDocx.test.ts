/*
 * Builds small Word documents out of WordprocessingML snippets, reads them with readDocx and
 * compares the whole resulting text with the expected Markdown. The helpers at the top return
 * paragraphs, runs or parts of formulas as strings, which docxOf packs into a file. Cases in the
 * first table share one set of styles and one set of lists, so the ids passed to the helpers must
 * match those definitions. The tables of cases call the helpers while the module loads, so a
 * helper has to stand above the table that uses it.
 */
import JSZip from "jszip";
import { expect, test } from "vitest";
import { docxOf } from "../../../tests/support/documents";
import { readDocx } from "./readDocx";

/**
 * The text goes in unescaped, and the table of contents relies on this: its entries close the text
 * element, put a tab and open another. What is passed as more lands among the paragraph's
 * properties, behind the style, where an outline level can override that of the style.
 */
const styled = (style: string, text: string, more = "") =>
  `<w:p><w:pPr><w:pStyle w:val="${style}"/>${more}</w:pPr><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;
/**
 * The list is a w:numId of NUMBERING, and the depth counts from 0. The paragraph names its list
 * itself, without a style, unlike the numbered headings, which get theirs through their style.
 */
const listed = (list: number, text: string, depth = 0) =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${list}"/></w:numPr></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
/**
 * Without a style, only the font of the run can tell that this is code. An empty text leaves no
 * run to judge by, so typed("") counts as code just because the paragraph before it does. That
 * keeps the blank line within the fence.
 */
const typed = (text: string) =>
  `<w:p><w:r><w:rPr><w:rFonts w:ascii="Consolas"/></w:rPr><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;

/** A box to tick, as a new Word has it and as an old one had it. */
const box = (isTicked: boolean) =>
  `<w:sdt><w:sdtPr><b:checkbox xmlns:b="http://schemas.microsoft.com/office/word/2010/wordml"><b:checked b:val="${Number(isTicked)}"/></b:checkbox></w:sdtPr><w:sdtContent><w:r><w:t>${isTicked ? "☒" : "☐"}</w:t></w:r></w:sdtContent></w:sdt>`;
/**
 * A field without any visible text: the tick exists only as the value of w:default, 1 or 0, so the
 * ☑ or ☐ expected in the output has to be derived from that.
 */
const oldBox = (isTicked: boolean) =>
  `<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox><w:default w:val="${Number(isTicked)}"/></w:checkBox></w:ffData></w:fldChar></w:r><w:r><w:instrText> FORMCHECKBOX </w:instrText></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`;

/** One that fills its cell, as other programs write it. */
const emptyBox = `<w:sdt><w:sdtPr><w14:checkbox xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml"><w14:checked w:val="0"/></w14:checkbox></w:sdtPr><w:sdtContent>${styled("", "☐")}</w:sdtContent></w:sdt>`;

/**
 * Deleted text stands in w:delText instead of w:t, and must not appear in what is read.
 */
const deleted = (text: string) => `<w:del w:id="1"><w:r><w:delText>${text}</w:delText></w:r></w:del>`;
/** A numbered paragraph with a change at its end, too. */
const changed = (change: string, content: string) =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="2"/></w:numPr><w:rPr><w:${change} w:id="2"/></w:rPr></w:pPr>${content}</w:p>`;

/**
 * Callers escape the text themselves, as in "x, &amp;x≥0". The ampersand which that yields marks
 * where equations align, and the expected text leaves it out.
 */
const sign = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`;
/** A part of a formula, with settings and with what it holds by name. */
const math = (
  kind: string,
  parts: [name: string, content: string][],
  settings: Record<string, string> = {},
) =>
  `<m:${kind}><m:${kind}Pr>${Object.entries(settings)
    .map(([name, value]) => `<m:${name} m:val="${value}"/>`)
    .join(
      "",
    )}</m:${kind}Pr>${parts.map(([name, content]) => `<m:${name}>${content}</m:${name}>`).join("")}</m:${kind}>`;
/**
 * Without settings the delimiters are parentheses, so group(sign("n+1")) reads as (n+1). An empty
 * endChr means that nothing closes the group, as with the brace before a list of cases.
 */
const group = (content: string, settings = {}) => math("d", [["e", content]], settings);
/**
 * Gives a pair of name and content, the shape in which math takes its parts, so several rows can
 * follow each other in one matrix.
 */
const row = (...cells: string[]): [string, string] => [
  "mr",
  cells.map((cell) => `<m:e>${sign(cell)}</m:e>`).join(""),
];

// A Chinese Word gives its styles ids of its own.
const STYLES = [
  ["a3", "Title"],
  ["1", "heading 1", '<w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr>'],
  ["2", "heading 2", '<w:pPr><w:numPr><w:numId w:val="1"/></w:numPr><w:outlineLvl w:val="1"/></w:pPr>'],
  ["3", "heading 3", '<w:basedOn w:val="2"/><w:pPr><w:outlineLvl w:val="2"/></w:pPr>'],
  ["a5", "论文节标题", '<w:basedOn w:val="2"/>'],
  ["a6", "条款", '<w:pPr><w:outlineLvl w:val="2"/></w:pPr>'],
  ["11", "toc 1"],
  ["HTML", "HTML Preformatted"],
]
  .map(
    ([id, name, more = ""]) =>
      `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/>${more}</w:style>`,
  )
  .join("");

/**
 * The place of more, between the format and the text, is where a level names the style bound to
 * it. In the text, %1 stands for the current number of depth 0 and %2 for that of depth 1.
 */
const level = (depth: number, format: string, text: string, more = "") =>
  `<w:lvl w:ilvl="${depth}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`;
/**
 * The heading styles name only their list, and w:pStyle tells which depth belongs to which style.
 * Depth 0 counts in Chinese numerals, but w:isLgl turns them into digits further down: 第一章 is
 * followed by 1.1, not 一.1. Lists 2 and 4 share one definition, and the override makes list 4
 * start anew: after "3. 保存" comes "1. 再来".
 */
const NUMBERING = `
  <w:abstractNum w:abstractNumId="0">${level(0, "chineseCounting", "第%1章", '<w:pStyle w:val="1"/>')}${level(1, "decimal", "%1.%2", '<w:pStyle w:val="2"/><w:isLgl/>')}${level(2, "decimal", "%1.%2.%3", '<w:pStyle w:val="3"/><w:isLgl/>')}</w:abstractNum>
  <w:abstractNum w:abstractNumId="1">${level(0, "decimal", "%1.")}${level(1, "lowerLetter", "%1.%2)")}</w:abstractNum>
  <w:abstractNum w:abstractNumId="2">${level(0, "bullet", "·")}${level(1, "bullet", "·")}</w:abstractNum>
  ${[0, 1, 2].map((kind) => `<w:num w:numId="${kind + 1}"><w:abstractNumId w:val="${kind}"/></w:num>`).join("")}
  <w:num w:numId="4"><w:abstractNumId w:val="1"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>`;

// A block is a string, or a table given as rows of cells. In the contract, all clauses have
// outline level 2, which would make them third-level headings, yet only 付款 becomes one. The next
// ends with a full stop, the third has 3 × 40 + 1 = 121 characters where 100 is the limit, 附注 sets
// level 9, and a cell takes no heading. Among the tracked changes, a paragraph deleted or moved
// away uses up no number, and one whose end alone is deleted runs into the next: 新的 and 条款 become
// step 2.
test.each<[string, (string | string[][])[], string]>([
  [
    "the title and the headings of a Chinese Word",
    [styled("a3", "年度计划"), styled("1", "目标"), "第一段。", styled("1", "预算")],
    "# 年度计划\n\n# 第一章 目标\n\n第一段。\n\n# 第二章 预算",
  ],
  [
    "numbered steps with something between them",
    [
      listed(2, "打开"),
      "如图。",
      listed(2, "选择"),
      listed(2, "甲", 1),
      listed(2, "保存"),
      listed(4, "再来"),
    ],
    "1. 打开\n\n如图。\n\n2. 选择\n\n2.a) 甲\n\n3. 保存\n\n1. 再来",
  ],
  ["bullets", [listed(3, "甲"), listed(3, "乙")], "- 甲\n- 乙"],
  [
    "bullets below numbered steps",
    [
      listed(2, "准备"),
      listed(3, "电源", 1),
      listed(3, "网线", 1),
      listed(2, "安装"),
      listed(3, "主机"),
      listed(3, "显卡", 1),
    ],
    "1. 准备\n\n- 电源\n- 网线\n\n2. 安装\n\n- 主机\n  - 显卡",
  ],
  [
    "the sections of a thesis, some in a style of its template",
    [
      styled("1", "绪论"),
      styled("2", "背景"),
      styled("3", "国内"),
      styled("a5", "意义"),
      styled("1", "方法"),
      styled("a5", "数据"),
    ],
    "# 第一章 绪论\n\n## 1.1 背景\n\n### 1.1.1 国内\n\n## 1.2 意义\n\n# 第二章 方法\n\n## 2.1 数据",
  ],
  [
    "a contract whose clauses have the style of their headings",
    [
      styled("a6", "付款"),
      styled("a6", "甲方收到发票后三十日内付款。"),
      styled("a6", `${"货物、".repeat(40)}等`),
      styled("a6", "附注", '<w:outlineLvl w:val="9"/>'),
      [
        [styled("a6", "甲方"), "乙方"],
        ["张伟", "李娜"],
      ],
    ],
    `### 付款\n\n甲方收到发票后三十日内付款。\n\n${"货物、".repeat(40)}等\n\n附注\n\n| 甲方 | 乙方 |\n| --- | --- |\n| 张伟 | 李娜 |`,
  ],
  [
    "the numbers of what tracked changes have left",
    [
      listed(2, "甲"),
      changed("del", deleted("乙")),
      changed("moveFrom", '<w:moveFrom w:id="3"><w:r><w:t>丙</w:t></w:r></w:moveFrom>'),
      changed("moveFrom", "").replace('w:id="2"/>', 'w:id="2"></w:moveFrom>'),
      changed("del", `${deleted("旧")}<w:r><w:t>新的</w:t></w:r>`),
      "条款",
      changed("moveTo", '<w:moveTo w:id="4"><w:r><w:t>丙</w:t></w:r></w:moveTo>'),
    ],
    "1. 甲\n\n2. 新的条款\n\n3. 丙",
  ],
  [
    "the answers of a form",
    [
      `<w:p><w:r><w:t>住校：</w:t></w:r>${box(true)}<w:r><w:t>是</w:t></w:r>${box(false)}<w:r><w:t>否</w:t></w:r></w:p>`,
      `<w:p>${oldBox(false)}<w:r><w:t>走读</w:t></w:r>${oldBox(true)}<w:r><w:t>其他</w:t></w:r></w:p>`,
      emptyBox,
    ],
    "住校：☑是☐否\n\n☐走读☑其他\n\n☐",
  ],
  [
    "a form that nobody has filled in",
    [
      [
        ["姓名", `${styled("", "班级")}${styled("", "（全称）")}`],
        ["", ""],
        ["", ""],
      ],
    ],
    "| 姓名 | 班级 （全称） |\n| --- | --- |\n|  |  |\n|  |  |",
  ],
  [
    "texts that a table only sets side by side",
    [
      [
        ["", ""],
        [`${styled("", "甲".repeat(80))}${styled("", "乙".repeat(80))}`, "丙"],
        ["", ""],
      ],
    ],
    `${"甲".repeat(80)}\n\n${"乙".repeat(80)}\n\n丙`,
  ],
  [
    "code, by its style or its type",
    [styled("HTML", "# 备份"), styled("HTML", "  ls"), "然后：", typed("a = 1"), typed(""), typed("# 完")],
    "```\n# 备份\n  ls\n```\n\n然后：\n\n```\na = 1\n\n# 完\n```",
  ],
  [
    "the page that begins within a paragraph",
    [`<w:p><w:r><w:t>前页</w:t><w:br w:type="page"/><w:t>后页</w:t></w:r></w:p>`],
    "前页\n后页",
  ],
  ["text that looks like a heading", ["<w:p><w:r><w:t># 备份</w:t></w:r></w:p>"], " # 备份"],
  [
    "a table of contents",
    [styled("11", "第一章 目标</w:t><w:tab/><w:t>1"), styled("11", "第二章 预算</w:t><w:tab/><w:t>12")],
    "- 第一章 目标 …… 1\n- 第二章 预算 …… 12",
  ],
  [
    "a formula",
    [
      `<w:p><w:r><w:t>由</w:t></w:r><m:oMath><m:r><m:t>E=m</m:t></m:r><m:sSup><m:e><m:r><m:t>c</m:t></m:r></m:e><m:sup><m:r><m:t>2</m:t></m:r></m:sup></m:sSup></m:oMath><w:r><w:t>可得。</w:t></w:r></w:p>`,
    ],
    "由E=mc^2可得。",
  ],
  [
    "a formula on a line of its own",
    [
      `<w:p><m:oMathPara><m:oMathParaPr><m:jc m:val="center"/></m:oMathParaPr><m:oMath>${sign("a=b")}</m:oMath></m:oMathPara></w:p>`,
    ],
    "a=b",
  ],
  [
    "the characters under their pinyin, and the number of a caption",
    [
      `<w:p><w:r><w:ruby><w:rubyPr/><w:rt><w:r><w:t>hàn</w:t></w:r></w:rt><w:rubyBase><w:r><w:t>汉</w:t></w:r></w:rubyBase></w:ruby></w:r><w:r><w:t>字</w:t></w:r></w:p>`,
      `<w:p><w:r><w:t>图</w:t></w:r><w:fldSimple w:instr=" SEQ 图 "><w:r><w:t>3</w:t></w:r></w:fldSimple></w:p>`,
    ],
    "汉字\n\n图3",
  ],
  [
    "a saved web page without the way to its neighbours",
    [
      `<w:p><w:hyperlink w:anchor="ch1"><w:r><w:t>上一页</w:t></w:r></w:hyperlink><w:r><w:t> 第二章 </w:t></w:r><w:hyperlink w:anchor="ch3"><w:r><w:t>下一页</w:t></w:r></w:hyperlink></w:p>`,
      styled("a3", "第二章"),
      "正文。",
    ],
    "# 第二章\n\n正文。",
  ],
])("a Word file gives %s", async (_, blocks, text) => {
  // The first value of a case serves only the test's title.
  const file = await docxOf(blocks, { styles: STYLES, numbering: NUMBERING });
  expect((await readDocx(file)).text).toBe(text);
});

// The main part of a package is found through its relationships, not by a fixed name. Heading and
// formula are both expected in full, so losing the number or the formula along with the usual name
// would show.
test("a file whose text has a number in its name reads like any other", async () => {
  const formula = `<w:p><m:oMath>${sign("a=b")}</m:oMath></w:p>`;
  const file = await JSZip.loadAsync(
    await docxOf([styled("1", "目标"), formula], { styles: STYLES, numbering: NUMBERING }),
  );
  // Has to be read before the part is removed. If it were not there, the empty text in its place
  // would make the test fail further down.
  const text = await file.file("word/document.xml")?.async("string");
  // With the old part gone, nothing is left to read under the usual name.
  file.remove("word/document.xml").file("word/document2.xml", text ?? "");
  // Replaces the package's relationships as a whole, so the one to the renamed part is the only
  // one. Its target is relative to the root of the package.
  file.file(
    "_rels/.rels",
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="text"
      Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document2.xml"/></Relationships>`,
  );
  // A Node buffer is needed, since readDocx first looks at the leading four bytes as hex.
  const { text: read } = await readDocx(await file.generateAsync({ type: "nodebuffer" }));
  expect(read).toBe("# 第一章 目标\n\na=b");
});

// Parentheses appear where a line of text would otherwise change the meaning. The numerator a+b
// needs them, while n(n+1)(2n+1) is a product and does not; the denominator 2a does, or a would
// seem to multiply the fraction. A limit like i=1 gets them, a plain 0 does not. An n-ary operator
// without a character of its own is an integral.
test.each<[string, string]>([
  [
    math("f", [
      ["num", sign("n") + group(sign("n+1")) + group(sign("2n+1"))],
      ["den", sign("6")],
    ]),
    "n(n+1)(2n+1)/6",
  ],
  [
    math("f", [
      ["num", sign("a+b")],
      ["den", sign("2a")],
    ]),
    "(a+b)/(2a)",
  ],
  [
    math("sSubSup", [
      ["e", sign("x")],
      ["sub", sign("i")],
      ["sup", sign("2")],
    ]),
    "x_i^2",
  ],
  [
    math("sSup", [
      ["e", group(sign("a")) + group(sign("b"))],
      ["sup", sign("2")],
    ]),
    "((a)(b))^2",
  ],
  [
    math("rad", [
      ["deg", sign("3")],
      ["e", sign("x")],
    ]),
    "³√x",
  ],
  [
    math(
      "nary",
      [
        ["sub", sign("i=1")],
        ["sup", sign("n")],
        ["e", sign("i")],
      ],
      { chr: "∑" },
    ),
    "∑_(i=1)^n i",
  ],
  [
    math("nary", [
      ["sub", sign("0")],
      ["sup", sign("1")],
      ["e", sign("xdx")],
    ]),
    "∫_0^1 xdx",
  ],
  [group(math("m", [row("1", "2"), row("3", "4")]), { begChr: "[", endChr: "]" }), "[1, 2; 3, 4]"],
  [
    group(
      math("eqArr", [
        ["e", sign("x, &amp;x≥0")],
        ["e", sign("-x, &amp;x&lt;0")],
      ]),
      { begChr: "{", endChr: "" },
    ),
    "{x, x≥0; -x, x<0",
  ],
])("the formula %# reads as it was meant: $1", async (formula, text) => {
  // Formulas depend on neither styles nor lists, so the file goes without them.
  const file = await docxOf([`<w:p><m:oMath>${formula}</m:oMath></w:p>`]);
  expect((await readDocx(file)).text).toBe(text);
});
