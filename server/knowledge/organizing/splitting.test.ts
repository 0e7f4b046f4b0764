/*
 * Checks the splitting rules by their results: which titles cards get, where long texts are cut,
 * what must stay whole, how sections are joined beyond a hundred cards, and that long work lets
 * timers run. Most cases filter for offending pieces and expect none, so a failure shows the
 * pieces themselves. Several also join the pieces again to prove that no text was lost.
 */
import { expect, test } from "vitest";
import { cutIntoPieces, splitIntoCards } from "./splitting";

/**
 * Cards may lose blank lines and heading marks, so both sides of a comparison drop whitespace and
 * "#".
 */
const bare = (text: string) => text.replace(/[\s#]/g, "");
const sentences = (count: number, word = "观察") =>
  Array.from({ length: count }, (_, index) => `第${index}次${word}的结果都记在了本子上。`).join("");

// Each row has a name, a text and the titles expected from it in order, one for each card.
test.each([
  ["Markdown", "# 手册\n\n## 安装\n\n先下载。\n\n## 使用\n再打开。", ["安装", "使用"]],
  [
    "numbered",
    "前面的话。后面的话。\n第三章 模块\n按需加载。\n一、缓存\n只读一次。",
    ["前面的话", "第三章 模块", "一、缓存"],
  ],
  ["a sentence that begins like one", "开头。\n第三章里说过，要先备份。\n一、先停机；", ["开头"]],
  ["a comment in code", "# 脚本\n```sh\n# 不是标题\nls\n```\n完。", ["脚本"]],
  [
    "one that comes again is named with its section",
    "# 函数\n\n总述。\n\n## ABS\n\n绝对值。\n\n#### 示例：\n\n一。\n\n## COS\n\n余弦。\n\n#### 示例：\n\n二。",
    ["函数", "ABS", "ABS：示例", "COS", "COS：示例"],
  ],
  [
    "sections that only their numbers place",
    "## 1 安装\n\n总述。\n\n## 1.1 下载\n\n一。\n\n## 注意\n\n二。\n\n## 1.2 运行\n\n三。\n\n## 注意\n\n四。",
    ["1 安装", "1.1 下载", "1.1 下载：注意", "1.2 运行", "1.2 运行：注意"],
  ],
  [
    "the sections of an appendix belong to it",
    "## 8.6 修复\n\n一。\n\n## 附录 B\n\n总述。\n\n## B.4 账号\n\n二。\n\n## 警告\n\n三。\n\n## B.5 时区\n\n四。\n\n## 警告\n\n五。",
    ["8.6 修复", "附录 B", "B.4 账号", "B.4 账号：警告", "B.5 时区", "B.5 时区：警告"],
  ],
  [
    "pictures and links",
    "![](https://a.cn/a.png)\n\n客服电话 138****1234。\n\n## [安装](https://a.cn/b)\n\n一。\n\n## ![](c.png)\n\n看这张图。",
    ["客服电话 138****1234", "安装", "看这张图"],
  ],
  ["a numbered list", "1. 买牛奶\n2. 买鸡蛋", ["1. 买牛奶"]],
  ["a numbered paragraph", "1.2. 安装前先备份。再下载。", ["1.2. 安装前先备份"]],
  ["a list of boxes", "- [ ] 买牛奶\n- [x] 买鸡蛋", ["买牛奶"]],
  ["a number within a sentence", "Order No. 5 came in 2020. Nobody knew.", ["Order No. 5 came in 2020"]],
  ["text behind a blank", "# 脚本\n # 不是标题\n\n ```\n\n# 结尾\n完。", ["脚本", "结尾"]],
])("cards follow the headings: %s", async (_, text, titles) => {
  expect((await splitIntoCards(text)).map(({ title }) => title)).toEqual(titles);
});

// The third column is what each card's content has to match. The sign in the last row takes two
// units, and the pattern's u flag makes it fail on half of one.
test.each([
  [
    "paragraphs",
    [1, 2, 3, 4, 5, 6].map((index) => sentences(25, `第${index}组`)).join("\n\n"),
    /^第0次.*。$/s,
  ],
  ["sentences", sentences(300), /^第.*。$/],
  ["nothing but signs of two units", "𠮷".repeat(3000), /^𠮷+$/u],
])("a long text is cut at its %s", async (_, text, whole) => {
  const contents = (await splitIntoCards(text)).map(({ content }) => content);
  expect(bare(contents.join(""))).toBe(bare(text));
  // 200 and 1500 are the shortest and longest lengths that the splitting aims at.
  expect(contents.filter((one) => one.length < 200 || one.length > 1500 || !whole.test(one))).toEqual([]);
});

// Each block alone is longer than the 1500 allowed below (the table of contents is about 2000), so
// it can only stay whole by exceeding the limit.
test.each([
  ["code", `\`\`\`\n${"运行一次。\n\n".repeat(400)}\`\`\``],
  ["a table of contents", "- 第一章 按需加载的模块 …… 12\n".repeat(100).trim()],
  ["a table", `| 名称 | 说明 |\n| --- | --- |\n${"| 甲 | 一句话。 |\n".repeat(300).trim()}`],
])("%s stays in one piece", async (_, block) => {
  const pieces = await cutIntoPieces(`${sentences(40)}\n\n${block}\n\n${sentences(120)}`, 1500);
  // Shows that the text around the block was still cut; one single piece would pass the next check
  // as well.
  expect(pieces.length).toBeGreaterThan(2);
  expect(pieces.filter((piece) => piece.includes(block))).toHaveLength(1);
});

test("what a colon announces stays with it", async () => {
  const steps = Array.from(
    { length: 60 },
    (_, index) => `第${index}步，运行：\n\n\`\`\`\nls ${index}\n\`\`\``,
  );
  const pieces = await cutIntoPieces(steps.join("\n\n"), 400);
  expect(pieces.length).toBeGreaterThan(2);
  // A cut between the colon and its code would leave a piece that begins with the fence.
  expect(pieces.filter((piece) => !piece.startsWith("第"))).toEqual([]);
});

test("no piece ends between a heading and its text", async () => {
  const sections = Array.from(
    { length: 40 },
    (_, index) => `## 第${index}篇\n\n### 概述${index}\n\n${sentences(5)}`,
  );
  const pieces = await cutIntoPieces(sections.join("\n\n"), 400);
  expect(pieces.length).toBeGreaterThan(10);
  // A piece that begins with "### " fails here too, as its third sign is no blank: that would mean
  // a cut between the two headings.
  expect(pieces.filter((piece) => !piece.startsWith("## ") || !piece.trim().endsWith("。"))).toEqual([]);
});

test("beyond a hundred cards a section is joined with its own parts first", async () => {
  const text = Array.from(
    { length: 60 },
    (_, index) => `## 函数${index}\n\n说明。\n\n### 语法\n\n一个参数。\n\n### 示例\n\n${sentences(10)}`,
  ).join("\n\n");
  const titles = (await splitIntoCards(text)).map(({ title }) => title);
  // 60 functions of three sections each make 180, which must shrink to 100. Had two functions been
  // joined, one title would name both and fewer than 60 would remain. Parts that still stand alone
  // have "：" in their titles and are not counted.
  expect(titles.filter((title) => title.startsWith("函数") && !title.includes("："))).toHaveLength(60);
});

// The long name has 32 signs before its number, so three of them exceed the 80 allowed for a title
// and only the ends are named.
test.each([
  ["all", "条目", /^条目0(?:、条目\d+)+$/],
  [
    "the first and the last",
    "一个说得很仔细、所以有点长的条目".repeat(2),
    /^一个说[^至]*0 至 一个说[^至]*\d$/,
  ],
])(
  "beyond a hundred cards neighbours are joined, which names %s, and nothing is dropped",
  async (_, name, title) => {
    const text = Array.from({ length: 450 }, (_, index) => `## ${name}${index}\n\n内容${index}。`).join(
      "\n\n",
    );
    const cards = await splitIntoCards(text);
    expect(cards).toHaveLength(100);
    expect(cards[0]?.title).toMatch(title);
    // A card of one section has its heading only in the title, while a joined card keeps the
    // headings in its content. Adding the title just to the former restores the text without
    // doubling anything.
    const whole = cards.map((card) => (card.content.startsWith("## ") ? "" : card.title) + card.content);
    expect(bare(whole.join(""))).toBe(bare(text));
  },
);

test.each([
  ["lines", `${sentences(20)}\n`.repeat(3000)],
  ["sentences in one line", "短句。".repeat(100_000)],
])("while very many %s are split, others get their turn", async (_, text) => {
  let turns = 0;
  const timer = setInterval(() => {
    turns += 1;
  });
  await splitIntoCards(text);
  clearInterval(timer);
  // The timer can only tick while the splitting gives way. Without pauses it would be cleared
  // before its first turn.
  expect(turns).toBeGreaterThan(1);
});
