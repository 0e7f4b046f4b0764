import type { Todo } from "common/tasks";
import { LINE_START } from "../support/keys";
import { PASTES } from "../support/pastes";
import { type Copied, caret, copy, expect, go, inEveryEngine, type Place, test, write } from "./test";

const EDITOR = "#cloud-note-rich-editor";

type Row = [value: string, caret: Place, keys: string[], stored: string, copied?: Copied];

/** What is typed into a document, and what is saved then. */
const TYPING: Row[] = [
  ["", "p", ["=## 标题", "Enter", "=正文"], "## 标题\n\n正文"],
  [
    "",
    "p",
    ["=- a", "Enter", "Tab", "=b", "Enter", "Shift+Tab", "=c", "Enter", "Enter", "=d"],
    "- a\n  - b\n- c\n\nd",
  ],
  ["- a\n  - b\n  - c\n- d", "li li", ["Shift+Tab"], "- a\n- b\n  - c\n- d"],
  ["", "p", ["=1. a", "Enter", "=b", "Enter", "Enter", "=c"], "1. a\n2. b\n\nc"],
  [
    "",
    "p",
    ["=- ", "=[ ] 写信", "Enter", "=寄信", "Enter", "Enter", "=完"],
    "- [ ] 写信\n\n- [ ] 寄信\n\n完",
  ],
  ["- 甲\n- 乙**丙**", "li:last-child", [LINE_START, "=[x] 新"], "- 甲\n\n- [x] 新乙**丙**"],
  ["", "p", ["=```js", "Enter", "=a**b**"], "```js\na**b**\n```"],
  // Empty lines are stored between what somebody wrote, not behind it.
  [
    "",
    "p",
    ["=- 外套", "Enter", "Enter", "Enter", "=证件：", "Enter", "Enter", "Enter", "=药", "Enter", "Enter"],
    "- 外套\n\n\n\n证件：\n\n\n\n\n\n药",
  ],
  ["甲\n\n\n\n乙", "p", ["=x", "ArrowDown", "=新"], "甲x\n\n新\n\n乙"],
  ["甲\n乙", "p", ["Shift+Enter", "Shift+Enter"], "甲\n\n\n\n\n\n乙"],
  ["", "p", ["=甲", "Shift+Enter", "Enter", "=乙", "Shift+Enter", "=丙"], "甲\n\n\n\n乙\n丙"],
  ["- [x] 前后", "div span", ["ArrowLeft", "Enter"], "- [x] 前\n\n- [ ] 后"],
  [
    "- [x] 前中后",
    "div span",
    [LINE_START, "ArrowRight", "Shift+ArrowRight", "Enter"],
    "- [x] 前\n\n- [ ] 后",
  ],
  ["", "p", ["=``` a", "Enter", "Tab", "=b", "Enter", "Enter", "Enter", "=c"], "```\na\n  b\n```\n\nc"],
  ["", "p", ["=> a", "Enter", "=b", "Enter", "Enter", "=c"], "> a\n> b\n\nc"],
  ["a", "p", ["Enter", "=--- ", "Enter", "=b"], "a\n\n---\n\nb"],
  ["", "p", ["ControlOrMeta+b", "=粗", "Enter", "ControlOrMeta+b", "=细"], "**粗**\n\n细"],
  ["甲\n\n# 乙", "h1", [LINE_START, "Backspace"], "甲\n\n乙"],
  ["甲\n\n# 乙", "h1", [LINE_START, "Backspace", "Backspace"], "甲乙"],
  ["- 甲\n- 乙", "li:last-child", [LINE_START, "Backspace"], "- 甲\n\n乙"],
  ["甲\n\n- [ ] 乙", "p", ["Delete", "Delete"], "甲乙"],
  ["# 甲\n\n- 乙", "li", ["ControlOrMeta+a", "=新"], "新"],
  ["运行 `npm`", "code", ["= 即可"], "运行 `npm` 即可"],
  // An input method writes its punctuation at once, without composing.
  ["先 `npm`后", "code", ["=，再x"], "先 `npm`，再x后"],
  [
    "[甲乙](/todos)丙",
    "a",
    ["Shift+ArrowLeft", "=xy，", "Backspace", "ArrowRight", "=z"],
    "[甲xy](/todos)z丙",
  ],
  ["", "p", ["Enter", "=[ ] 买菜"], "- [ ] 买菜"],
  ["- [x] 甲乙丙", "span", ["ArrowLeft", "Shift+ArrowUp", "=，x"], "- [x] ，x丙"],
  ["甲乙\n\n- [x] 丙", "p", ["ArrowLeft", "Shift+ArrowDown", "=，x"], "甲，x丙"],
  ["甲\n\n[📎 a.pdf](attachment:1)", "p", ["Delete", "=，x"], "甲，x[📎 a.pdf](attachment:1)"],
  [
    "| a | b |\n| --- | --- |\n| c | d |",
    "td:last-child",
    ["Tab", "=e", "ArrowDown", "=后"],
    "| a | b |\n| --- | --- |\n| c | d |\n| e |  |\n\n后",
  ],
  [
    "| a |  |\n| --- | --- |",
    "th",
    ["Enter", "=b", "Enter", "Enter", "=c", "Shift+Enter", "=<br>"],
    "| a<br>b<br><br>c<br>\\<br> |  |\n| --- | --- |",
  ],
  ["- **甲**乙", "strong", ["Enter"], "- **甲**\n- 乙"],
  ["**甲乙**", "strong", ["Shift+ArrowLeft", "ControlOrMeta+i"], "**甲*****乙***"],
  ["```\nab\n```", "pre", ["Shift+ArrowLeft", "Tab"], "```\nab\n```"],
  ["```\na\nb\n```", "pre", ["=/liebiao", "Enter"], "- a\n- b"],
  ["# 甲", "h1", ["Shift+Enter", "=乙"], "# 甲\n# 乙"],
  ["甲\n\n`npm`", "code", [LINE_START, "Backspace"], "甲`npm`"],
  ["![图](https://a.b/c.png)", "p", ["=[] "], "[] ![图](https://a.b/c.png)"],
  ["```\n甲\n```\n\n乙**丙**丁", [":scope > p", 0], ["Backspace", "=x"], "```\n甲x乙丙丁\n```"],
  ["> [甲](/todos)", "a", ["Enter", "=乙", "Enter", "Enter", "=丙"], "> [甲](/todos)\n> 乙\n\n丙"],
  [
    "| `甲` | [乙](/todos) |\n| --- | --- |",
    "a",
    ["Enter", "composeWord", "Enter", "=x"],
    "| `甲` | [乙](/todos)<br>我们<br>x |\n| --- | --- |",
  ],
  ["- **甲**\n  - 乙", "strong", ["Enter", "=x"], "- **甲**\n- x\n  - 乙"],
  // The first line is no way out of the document.
  ["- [x] 甲", "span", ["ArrowUp", "ArrowUp", "=乙"], "- [x] 乙甲"],
  ["会议", "p", ["=/h2", "Enter"], "## 会议"],
  ["", "p", ["=/引用", "Enter", "=甲", "Enter", "Enter", "=/fen", "Enter", "=乙"], "> 甲\n\n---\n\n乙"],
  ["填上时间", "p", ["=/日期", "Enter", "=好"], "填上时间/日期\n\n好"],
  [
    "进度",
    "p",
    ["= 1/2", "Enter", "=https://a.b/time", "Enter", "=好"],
    "进度 1/2\n\nhttps://a.b/time\n\n好",
  ],
];

const FORMATTED = "乙**丙**丁[戊](/todos)`己`";
const TABLE = "| a | b |\n| --- | --- |\n| c | d |";

/** A line becomes a part of any line above it, with all that it holds. */
const JOINING = ["甲", "# 甲", "- 甲", "- 零\n  - 甲", "- [x] 甲", "> 零\n> 甲"].flatMap((above): Row[] => {
  const [stored, joined] = [`${above}\n\n${FORMATTED}`, `${above}x${FORMATTED}`];
  return [
    [stored, [":scope > :last-child", 0], ["Backspace", "=x"], joined],
    [stored, [":scope > :last-child", 0], ["ArrowLeft", "Delete", "=x"], joined],
  ];
});

/** What a selection, the toolbar and the clipboard bring in. */
const REPLACING: Row[] = [
  ["甲乙丙", ["p", 1], ["Shift+ArrowRight", "Backspace"], "甲丙"],
  ["甲乙丙", ["p", 1], ["Shift+ArrowRight", "=我们"], "甲我们丙"],
  ["甲乙丙\n\n丁戊", ["p", 1], ["Shift+ArrowDown", "Delete", "=x"], "甲x戊"],
  ["甲乙丙", "p", ["Backspace", "Backspace", "=x"], "甲x"],
  ["前后", ["p", 1], ["ControlOrMeta+v", "=x"], "前中**重x**后", { text: "中**重**" }],
  ["前后", ["p", 1], ["ControlOrMeta+v", "=x"], "前中**重x**后", { html: "中<b>重</b>", text: "中重" }],
  ["前后", ["p", 1], ["ControlOrMeta+v", "=x"], "前一\n二x后", { text: "一\n二" }],
  // Empty lines are stored as if they had been typed.
  ["零\n\n前后", ["p ~ p", 1], ["ControlOrMeta+v"], "零\n\n前一\n二\n\n\n\n三后", { text: "一\n二\n\n三" }],
  ["- 甲丁", ["li", 1], ["ControlOrMeta+v", "=x"], "- 甲乙\n- 丙x丁", { text: "乙\n丙" }],
  ["甲\n\n乙", "p", ["ControlOrMeta+a", "@无序列表", "@有序列表", "@引用", "@无序列表"], "- 甲\n- 乙"],
  ["零\n\n- [ ] 甲乙", "span", [LINE_START, "=x", LINE_START, "ArrowUp", "=y"], "零y\n\n- [ ] x甲乙"],
  ["见[纪要](/todos)丙", ["p", 1], ["Shift+ArrowRight", "Shift+ArrowRight", "=文"], "见[文](/todos)丙"],
  ["先 `npm`后来", "code", ["ArrowRight", "ArrowLeft", "Shift+ArrowRight", "=x"], "先 `npm`x来"],
  ["甲乙丙", ["p", 1], ["Shift+ArrowRight", "deleteAndComposeWord", "=x"], "甲我们x丙"],
  [
    "见[纪要](/todos)丙",
    ["a", 0],
    ["Shift+ArrowRight", "deleteAndComposeWord", "=x"],
    "见[我们x要](/todos)丙",
  ],
  [
    "先 `npm`后",
    ["code", 1],
    ["Shift+ArrowRight", "Shift+ArrowRight", "deleteAndComposeWord"],
    "先 `n我们`后",
  ],
  ["甲\n\n---\n\n乙", "p", ["Delete", "=x"], "甲x\n\n乙"],
  ["甲\n\n---\n\n乙", ["p ~ p", 0], ["Backspace", "=x"], "甲\n\nx乙"],
  ["甲\n\n# 乙", "p", ["Enter", "Delete", "=x"], "甲\n\n# x乙"],
  [`甲\n\n${TABLE}`, "p", ["Delete", "Delete", "=x"], `甲x\n\n${TABLE}`],
  [`- 甲\n\n${TABLE}`, "li", ["Delete", "Delete", "=x"], `- 甲x\n\n${TABLE}`],
  [`甲\n\n${TABLE}`, "p", ["Enter", "Delete", "=x"], `甲\n\n${TABLE.replace("a", "xa")}`],
  [`甲\n\n${TABLE}\n\n乙`, "p", ["ControlOrMeta+a", "Delete", "=x"], "x"],
  ["- [x] 甲乙", ["span", 1], [...Array(3).fill("Shift+ArrowLeft"), "=x"], "- [x] x乙"],
  [
    "- 零\n- 甲\n\n乙**丙**丁",
    ["li ~ li", 0],
    [...Array(2).fill("Shift+ArrowRight"), "Delete", "=x"],
    "- 零\n- x乙**丙**丁",
  ],
  ["# 甲乙\n\n丙丁**戊**己", ["h1", 1], ["Shift+ArrowDown", "=x"], "# 甲x丁**戊**己"],
  ["", "p", ["=*注：价格**含税**，不含运费"], "*注：价格**含税**，不含运费"],
];

const PASTED = PASTES.map(
  ([value, place, copied, stored]): Row => [value, place, ["ControlOrMeta+v"], stored, copied],
);

inEveryEngine(() => {
  for (const [title, rows] of [
    ["typing into a description", [...TYPING, ...JOINING]],
    ["replacing, pasting and formatting in a description", [...REPLACING, ...PASTED]],
  ] as const) {
    test(title, async ({ hands, backend, account }) => {
      const todos = await Promise.all(
        rows.map(([description], at) =>
          backend.call<Todo>(account, "/todos", { title: `例 ${at}`, description }),
        ),
      );
      await hands.open(`${backend.origin}/#/todos?view=all`);
      for (const [index, [, place, keys, , copied]] of rows.entries()) {
        await go(hands, `/todos?todo=${todos[index]?.id}`);
        const openTitle = () =>
          hands.run(() => document.querySelector<HTMLTextAreaElement>("[aria-label=任务标题]")?.value);
        await expect.poll(openTitle).toBe(`例 ${index}`);
        if (copied) await copy(hands, copied);
        await caret(hands, EDITOR, place);
        await write(hands, keys);
      }
      // What was written last is saved when it is left.
      await go(hands, "/habits");
      for (const [index, [value, , keys, markdown]] of rows.entries()) {
        const stored = async () => {
          const todo = await backend.call<Todo>(account, `/todos/${todos[index]?.id}`);
          return todo.description;
        };
        await expect.soft.poll(stored, `${value} + ${keys.join(" ")}`).toBe(markdown);
      }
    });
  }
});
