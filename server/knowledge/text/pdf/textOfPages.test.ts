/*
 * Checks how textOfPages rebuilds paragraphs, headings, listings, tables and notes, on pages built
 * by hand, so no PDF is read. lineAt makes one line with its place and type, code and column build
 * on it, and wrapped cuts a text into lines that joined puts back together for the expected
 * result. Heights grow upwards, so a line with a smaller height stands lower on the page. The
 * first table of cases compares the whole output. The tests behind it mostly build several pages,
 * since whether a line is a running head or foot shows in how it compares with other pages.
 */
import { expect, test } from "vitest";
import type { Line } from "./line";
import { textOfPages } from "./textOfPages";

/**
 * The size of the body. With it a Chinese sign is 10 wide and any other sign, also a space or a
 * tab, 5.
 */
const SIZE = 10;
/**
 * From baseline to baseline, one and a half times the size. A step of 30 therefore leaves out one
 * line: in the listing with gaps, 595 follows 625, and an empty line is expected between them.
 */
const LEADING = 15;

/** Chinese signs are as wide as they are high, the others half as wide. */
const widthOf = (text: string, size: number) =>
  [...text].reduce((width, sign) => width + (sign > "\u2e80" ? size : size / 2), 0);

/**
 * The right edge follows from the text and the size, so 40 Chinese signs from 50 end at 50 + 40 *
 * 10 = 450. What `more` holds is spread last and wins over every default, which is how cases set a
 * font, a table or beginsAsCode alone.
 */
function lineAt(left: number, height: number, text: string, more: Partial<Line> = {}): Line {
  const size = more.size ?? SIZE;
  const right = left + widthOf(text, size);
  const code = { isCode: false, beginsAsCode: false, spaced: text };
  return { text, size, height, left, right, font: "song", ...code, ...more };
}

/**
 * A size that a case spreads over the result does not change the right edge, which was reckoned at
 * size 10: "ls --all" from 50 still ends at 90 with size 9.
 */
const code = (left: number, height: number, text: string) =>
  lineAt(left, height, text, { isCode: true, beginsAsCode: true, font: "mono" });

/** Lines one below the other. */
const column = (left: number, top: number, texts: string[], more?: Partial<Line>) =>
  texts.map((text, index) => lineAt(left, top - index * LEADING, text, more));

/** A sentence that breaks after every `width` signs, without the full stop. */
const wrapped = (name: string, width: number, lines: number) => {
  // The name comes back in each repetition, so texts of different names differ throughout. One
  // sign less than the lines could hold is kept: 20 signs in 6 lines make 119, five full lines and
  // one of 19. The last line thus still nearly reaches the margin, and the text may go on behind
  // it.
  const text = `${name}的内容一行接着一行，中间没有分段`.repeat(lines * width).slice(0, lines * width - 1);
  return Array.from({ length: lines }, (_, index) => text.slice(index * width, (index + 1) * width));
};

/**
 * From 50 these lines end at 250. The right column begins at 270, so the gap between the two is
 * two signs wide.
 */
const LEFT = wrapped("左栏", 20, 6);
const RIGHT = wrapped("右栏", 20, 6);
/**
 * As wide as both columns side by side, but for the gap: from 50 to 450.
 */
const BODY = wrapped("正文", 40, 6);
/**
 * Chinese lines are joined without a space, so this is what a paragraph must look like once its
 * line breaks are gone.
 */
const joined = (lines: string[]) => lines.join("");

// Since the whole text is compared, a wrong order of blocks or a lost blank line fails too.
// Indents come from places alone: code at 80 below code at 60 is 20 further in, four signs of 5,
// hence four spaces. In the table over two pages, the second head has one line more than the
// first, 没有故障. It belongs to the last cell of the page before, so it is cut from the head and
// joined there.
test.each<[string, Line[][], string]>([
  [
    "two columns under one wide line",
    [[lineAt(50, 790, "摘要".repeat(20)), ...column(50, 750, [...LEFT, "完。"]), ...column(270, 750, RIGHT)]],
    `${"摘要".repeat(20)}\n\n${joined(LEFT)}完。\n\n${joined(RIGHT)}`,
  ],
  [
    "a sentence that goes on in the next column, behind a footnote",
    [
      [
        ...column(50, 750, LEFT),
        lineAt(50, 640, "① 数据截至三月。", { size: 7 }),
        ...column(270, 750, ["接到右栏。", ...RIGHT]),
      ],
    ],
    `${joined(LEFT)}接到右栏。\n\n① 数据截至三月。\n\n${joined(RIGHT)}`,
  ],
  [
    "a sentence that goes on behind the figure or the table at the head of the next page",
    [
      column(50, 750, LEFT),
      [
        lineAt(80, 750, "外壳与底座"),
        lineAt(50, 730, `图 2：${"装置".repeat(8)}`),
        ...column(50, 680, ["接到图的下面，", ...RIGHT]),
      ],
    ],
    `${joined(LEFT)}接到图的下面，\n\n外壳与底座\n\n图 2：${"装置".repeat(8)}\n\n${joined(RIGHT)}`,
  ],
  [
    "a note in the margin",
    [
      [
        ...column(150, 750, BODY.slice(0, 3)),
        ...column(50, 735, ["参见", "第二章"], { size: 9 }),
        ...column(150, 705, [...BODY.slice(3), "到此为止。"]),
      ],
    ],
    `${joined(BODY)}到此为止。\n\n参见\n\n第二章`,
  ],
  [
    "indented paragraphs of two lines among many short ones",
    [1, 2, 3].map((page) => [
      lineAt(70, 750, `第${page}步`.padEnd(38, "先看清楚")),
      lineAt(50, 735, "再动手。"),
      ...["安装", "升级", "卸载", "备份"].map((text, index) => lineAt(70, 690 - index * 40, text)),
    ]),
    [1, 2, 3]
      .flatMap((page) => [`${`第${page}步`.padEnd(38, "先看清楚")}再动手。`, "安装", "升级", "卸载", "备份"])
      .join("\n\n"),
  ],
  [
    "words that were parted",
    [
      column(50, 750, [
        "These lines are all of one length, and where they end some informa-",
        "tion is parted. What is well-known keeps its sign, as here in well-",
        "known, and so does any option of a programme, for instance --dry-",
        "run.",
      ]),
    ],
    "These lines are all of one length, and where they end some information is parted. What is well-known keeps its sign, as here in well-known, and so does any option of a programme, for instance --dry-run.",
  ],
  [
    "a listing with its comments, gaps and indents",
    [
      [
        ...column(50, 750, [...BODY, "运行："]),
        code(60, 640, "# 不是标题"),
        code(60, 625, "if ready:"),
        code(80, 595, "go()"),
        lineAt(50, 570, "# 也不是标题"),
      ],
    ],
    `${joined(BODY)}运行：\n\n\`\`\`\n# 不是标题\nif ready:\n\n    go()\n\`\`\`\n\n # 也不是标题`,
  ],
  [
    "a listing below a full line, and a word of code that ends a sentence",
    [
      [
        ...column(50, 750, BODY),
        { ...code(50, 657, "ls --all"), size: 9 },
        ...column(50, 600, BODY),
        { ...code(50, 510, "ls."), size: 9 },
      ],
    ],
    `${joined(BODY)}\n\n\`\`\`\nls --all\n\`\`\`\n\n${joined(BODY)}ls.`,
  ],
  [
    "a listing that begins with a Chinese comment",
    [
      [
        lineAt(50, 750, "# \u2f64来备份", { beginsAsCode: true }),
        code(50, 735, "ls"),
        lineAt(50, 720, "ls 列出\u2f42件", { beginsAsCode: true }),
      ],
    ],
    "```\n# 用来备份\nls\nls 列出文件\n```",
  ],
  [
    "a listing that quotes Chinese",
    [
      [
        code(60, 750, "begin{table}"),
        lineAt(80, 735, "系统 & 编辑器"),
        lineAt(80, 720, "这是一张表。"),
        code(60, 705, "end{table}"),
        lineAt(50, 680, "或者"),
        code(60, 655, "ls"),
      ],
    ],
    "```\nbegin{table}\n    系统 & 编辑器\n    这是一张表。\nend{table}\n```\n\n或者\n\n```\nls\n```",
  ],
  [
    "a listing that goes on behind a footnote",
    [
      [
        ...column(50, 750, [...BODY, "运行："]),
        code(50, 100, "if ready:"),
        lineAt(50, 85, "1 见下一章", { size: 7, beginsAsCode: true }),
      ],
      [code(70, 750, "go()"), lineAt(50, 700, "完。")],
    ],
    `${joined(BODY)}运行：\n\n\`\`\`\nif ready:\n    go()\n\`\`\`\n\n1 见下一章\n\n完。`,
  ],
  [
    "rows of cells",
    [column(50, 750, ["阶段\t比例", "全量\t全部"])],
    "| 阶段 | 比例 |\n| --- | --- |\n| 全量 | 全部 |",
  ],
  [
    "a table whose last cell goes on below the head on the next page",
    [
      [
        lineAt(50, 100, "表", {
          table: [
            [["阶段"], ["要求"]],
            [["全量"], ["运行三十天，"]],
          ],
        }),
      ],
      [
        lineAt(50, 750, "表", {
          table: [
            [["阶段"], ["要求", "没有故障"]],
            [["收尾"], ["归档"]],
          ],
        }),
      ],
    ],
    "| 阶段 | 要求 |\n| --- | --- |\n| 全量 | 运行三十天，没有故障 |\n| 收尾 | 归档 |",
  ],
  [
    "a table of contents",
    [
      [
        lineAt(50, 780, "目录", { size: 14 }),
        ...column(50, 750, [
          "第一章 加载\t1",
          "1.1 一个很长的",
          "标题 . . . . . . 2",
          "1.2 缓存……12",
          "1.3 刚好一行 . 13",
        ]),
        ...column(50, 600, BODY),
      ],
    ],
    `## 目录\n\n- 第一章 加载 …… 1\n- 1.1 一个很长的标题 …… 2\n- 1.2 缓存 …… 12\n- 1.3 刚好一行 …… 13\n\n${joined(BODY)}`,
  ],
  [
    "a sentence that was spread to the margin",
    [column(50, 750, [`摘要\t写\t在\t最前面，${"它的长度不限".repeat(5)}`, ...BODY.slice(1), "完。"])],
    `摘要写在最前面，${"它的长度不限".repeat(5)}${joined(BODY.slice(1))}完。`,
  ],
  [
    "the labels of a figure, which head nothing",
    [[...column(50, 750, ["加载", "缓存", "释放", "结束"], { size: 14 }), ...column(50, 600, BODY)]],
    `加载\n\n缓存\n\n释放\n\n结束\n\n${joined(BODY)}`,
  ],
  [
    "a chapter and its first sections in one size",
    [[...column(50, 750, ["第一章 网络", "1.1 概述", "1.1.1 背景"], { size: 14 }), ...column(50, 600, BODY)]],
    `## 第一章 网络\n\n## 1.1 概述\n\n## 1.1.1 背景\n\n${joined(BODY)}`,
  ],
  [
    "a row of a matrix and a piece of a formula, which are neither contents nor a heading",
    [
      [
        lineAt(50, 750, "[6,] . . . . 1"),
        lineAt(50, 700, "0\tR−1X", { font: "math" }),
        ...column(50, 600, BODY),
      ],
    ],
    `[6,] . . . . 1\n\n0\tR−1X\n\n${joined(BODY)}`,
  ],
  [
    "look-alike radicals and bullets of a symbol font",
    [[lineAt(50, 750, "\uf06c \u2f64\u2f3e常\u2ec5问题")]],
    "• 用户常见问题",
  ],
])("%s", (_, pages, text) => expect(textOfPages(pages)).toBe(text));

// Each case gives the running lines of one page, counted from 1. Two of them change between odd
// and even pages, so of the four pages just two show each form.
test.each<[string, (page: number) => Line[]]>([
  [
    "in small type",
    (page) => [lineAt(50, 820, "内部资料", { size: 7 }), lineAt(250, 30, `第 ${page} 页`, { size: 7 })],
  ],
  ["in the type of the body", (page) => [lineAt(50, 820, "内部资料"), lineAt(250, 30, `${page} / 4`)]],
  [
    "that count the pages close below the text",
    (page) => [lineAt(250, 688, `第 ${page} 页 共 4 页`, { size: 9 })],
  ],
  [
    "with the title of a chapter or a section",
    (page) => [lineAt(50, 820, page % 2 ? `第${page}节 标题\t${page}` : `${page}\t第一章 加载`)],
  ],
  [
    "in larger type, with the authors and the title in turns",
    (page) => [lineAt(50, 820, page % 2 ? `加载指南\t${page}` : `${page}\t李明`, { size: 13 })],
  ],
])("running lines %s do not stand in the middle of sentences", (_, running) => {
  // None of these texts ends with a full stop, so each sentence has to run on into the next page.
  const bodies = [1, 2, 3, 4].map((page) => wrapped(`第${page}页`, 40, 6));
  const pages = bodies.map((body, index) => [...running(index + 1), ...column(50, 780, body)]);
  // Nothing stands between the bodies in the expected text, so a running line that was left in
  // would part them and fail the test.
  expect(textOfPages(pages)).toBe(bodies.map(joined).join(""));
});

// The notes are numbered like the pages, 1 to 4, and stand at one height on all of them. That
// makes them look like a foot that counts pages, though their words are their own.
test.each<[string, (page: number) => string]>([
  [
    "of its own",
    (page) => `${page}\t${["张三：《论管理》。", "李四译", "见下文。", "转引自前书"][page - 1]}`,
  ],
  ["to the same book", (page) => `${page} 《红楼梦》，第 ${[12, 45, 7, 130][page - 1]} 页。`],
])("a footnote %s on each page stays, though it is counted like the pages below it", (_, noteOn) => {
  // The note at 82 and the page number at 71 are both of size 9 and 11 apart, so neither size nor
  // distance tells which of them has to go.
  const pages = [1, 2, 3, 4].map((page) => [
    ...column(50, 780, wrapped(`第${page}页`, 40, 6)),
    lineAt(50, 82, noteOn(page), { size: 9 }),
    lineAt(50, 71, `— ${page} —`, { size: 9 }),
  ]);
  const text = textOfPages(pages);
  // Looks for what stands behind the tab, because cells may be written with other signs between
  // them. A note without a tab is looked for as a whole.
  for (const page of [1, 2, 3, 4]) expect(text).toContain(noteOn(page).split("\t").at(-1));
  expect(text).not.toContain("—");
});

// Each head stands on one page only and has the same words as the larger title 60 below it. The
// head has to go and the title has to stay, once.
test("the title of a chapter does not return above its only page", () => {
  const names = ["加载", "缓存", "释放", "结束"];
  const pages = names.map((name) => [
    lineAt(50, 820, name),
    lineAt(50, 760, name, { size: 14 }),
    ...column(50, 730, wrapped(name, 40, 4)),
  ]);
  const chapters = names.map((name) => `## ${name}\n\n${joined(wrapped(name, 40, 4))}`);
  expect(textOfPages(pages)).toBe(chapters.join("\n\n"));
});

test.each([
  ["apart from the text", 780, SIZE],
  ["close above it in smaller type", 802, 8],
])("a head %s goes from each page of its chapter, also from a short or an empty one", (_, top, size) => {
  const names = ["Loading", "缓存", "释放"];
  // Every chapter has two pages, one with its title and one with its head, so no head is repeated
  // word for word; just its form, CHAPTER and a number, comes back. Below the head stand one line
  // and an end in the first chapter, nothing in the second, and three lines and an end in the
  // third.
  const pages = names.flatMap((name, index) => {
    const head = lineAt(50, 820, `CHAPTER ${index + 1}. ${name.toUpperCase()}`, { size });
    return [
      [lineAt(50, 700, `${index + 1} ${name}`, { size: 14 }), ...column(50, 670, wrapped(name, 40, 4))],
      index === 1 ? [head] : [head, ...column(50, top, [...wrapped(name, 40, index + 1), "完。"])],
    ];
  });
  // No outline is passed, so the titles must be known as headings by their type.
  const text = textOfPages(pages);
  expect(text).not.toContain("CHAPTER");
  for (const [index, name] of names.entries()) expect(text).toContain(`## ${index + 1} ${name}`);
});

// The long line on the first page has 43 signs and ends at 480, while full lines of the bodies end
// at 450. If it moved the margin, those full lines would seem to stop 30 short of it, as the last
// lines of paragraphs do.
test("a line that runs over the margin leaves it where the others end", () => {
  const bodies = ["甲", "乙", "丙", "丁"].map((name) => wrapped(name, 40, 5));
  const pages = bodies.map((body, page) => [
    ...column(50, 780, [...body, "完。"]),
    ...[1, 4, 7, 10, 13].map((times, index) => lineAt(50, 660 - index * 40, "备份".repeat(times))),
    lineAt(50, 460, page === 0 ? `${"没有排好".repeat(10)}的一行` : "收尾"),
  ]);
  const text = textOfPages(pages);
  for (const body of bodies) expect(text).toContain(`${joined(body)}完。`);
});

test("columns with ragged edges are read on, though most pages have lines of full width", () => {
  // Lines have the full width, one sign less and two less in turns: 18, 17, 16. The ninth is one
  // of the shortest, so the left column ends at 210 instead of 230 and must still go on at the
  // head of the right one.
  const ragged = (name: string, width: number, lines: number) =>
    Array.from({ length: lines }, (_, line) => name.repeat(width - (line % 3)));
  const columns = ["甲", "乙"].map((name) => ragged(name, 18, 9));
  // The two pages of full width have 20 lines each, more than the 18 of both columns together, so
  // widths counted over the whole document lean towards 40 signs.
  const pages = [
    columns.flatMap((lines, side) => column(50 + side * 250, 780, lines)),
    ...["丙", "丁"].map((name) => column(50, 780, ragged(name, 40, 20))),
  ];
  expect(textOfPages(pages)).toContain(columns.map(joined).join(""));
});

test("a foot is known below a text whose lists are set wider", () => {
  // Five steps of 22 in the list stand against two of 15 in the text. The foot is 24 below the
  // last line, hardly more than a step of the list, but clearly more than one of the text right
  // above it.
  const list = ["安装", "升级", "卸载", "备份", "恢复", "退出"].map((text, index) =>
    lineAt(50, 780 - index * 22, text),
  );
  const pages = [1, 2, 3, 4].map((page) => [
    ...list,
    ...column(50, 600, wrapped(`第${page}页`, 40, 3)),
    lineAt(50, 546, `内部资料\t${page} / 4`, { size: 7 }),
  ]);
  expect(textOfPages(pages)).not.toContain("内部资料");
});

// What repeats here is content at the head of a page, not a running line, so one copy has to be
// left.
test.each<[string, (page: number) => Line[], string]>([
  [
    "the title of slides that build up",
    (page) => [lineAt(50, 800, "要点", { size: 20 }), ...column(50, 750, wrapped(`第${page}条`, 40, 5))],
    "要点",
  ],
  [
    "the head of a long table",
    (page) =>
      column(50, 780, ["姓名\t城市", ...["甲", "乙", "丙", "丁"].map((name) => `${name}${page}\t杭州`)]),
    "姓名",
  ],
])("%s is read once, and all the rest stays", (_, pageOf, once) => {
  const pages = [1, 2, 3].map(pageOf);
  const text = textOfPages(pages);
  // Splitting gives two parts if the words occur exactly once: none would give one part, and two
  // would give three.
  expect(text.split(once)).toHaveLength(2);
  // Cells are looked for one by one, since the tab between them does not have to be kept.
  for (const { text: own } of pages.flat()) for (const part of own.split("\t")) expect(text).toContain(part);
});

// With the digits set aside, the pages are the same, as running lines that count pages would be.
// Only the numbered line is checked; the test leaves open how often the other one is written.
test("pages that differ in their numbers only lose none of them", () => {
  const pages = ["001", "002", "003"].map((number) => [
    lineAt(50, 700, `入场券 ${number}`),
    lineAt(50, 500, "凭此入场"),
  ]);
  const text = textOfPages(pages);
  for (const number of ["001", "002", "003"]) expect(text).toContain(`入场券 ${number}`);
});

test("titles from the document's outline are headings, whatever their type and whatever stands beside them, but not the letters of its index", () => {
  // The titles have the size of the body, so the outline alone makes them headings. It lists them
  // without numbers: 2.1 is accepted in front of 安装. Behind 升级 the words after the tab become a
  // paragraph of their own.
  const page = [
    ...column(50, 780, BODY),
    lineAt(50, 600, "2.1 安装"),
    lineAt(50, 585, "先下载。"),
    lineAt(50, 540, "2.2 升级\t已修订"),
  ];
  // The letter is in larger type and in the outline as well, yet plain text is expected. The entry
  // below it begins with a title but does not end with it, so it does not match.
  const index = [lineAt(50, 500, "A", { size: 14 }), lineAt(50, 470, "安装，见 2.1")];
  expect(textOfPages([[...page, ...index]], [["安装", "升级", "A"]])).toBe(
    `${joined(BODY)}\n\n## 2.1 安装\n\n先下载。\n\n## 2.2 升级\n\n已修订\n\nA\n\n安装，见 2.1`,
  );
});
