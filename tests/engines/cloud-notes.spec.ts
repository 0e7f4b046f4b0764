import type { CloudNote } from "common/cloud-notes";
import { LINE_END, LINE_START } from "../support/keys";
import {
  appears,
  type Copied,
  caret,
  copy,
  expect,
  go,
  inEveryEngine,
  type Place,
  test,
  write,
} from "./test";

const EDITOR = "#cloud-note-rich-editor";
const PICTURE = /^甲x?!\[截图\.png\]\(\/uploads\/[\w-]+\.png\)x?$/;

const TABLE = "| a | b |\n| --- | --- |\n| c | d |";

type Row = [content: string, caret: Place, keys: string[], stored: string | RegExp, copied?: Copied];

const LONG_TITLE = "清晨的雾还没有散，".repeat(12);

/** What is typed into a note, and what is stored then. */
const ROWS: Row[] = [
  ["", "p", ["=# 标题", "Enter", "=正文，**重**点"], "# 标题\n\n正文，**重**点"],
  [
    "",
    "p",
    ["=- a", "Enter", "Tab", "=b", "Enter", "Shift+Tab", "=c", "Enter", "Enter", "=d"],
    "- a\n  - b\n- c\n\nd",
  ],
  ["", "p", ["=[ ] 写信", "Enter", "=寄信", "Enter", "Enter", "=完"], "- [ ] 写信\n- [ ] 寄信\n\n完"],
  ["- [ ] 甲\n- [x] 乙", "li:last-child p", [LINE_START, "Backspace", "=x"], "- [ ] 甲\n\nx乙"],
  ["", "p", ["=```js ", "=a", "Enter", "=b", "Enter", "Enter", "Enter", "=c"], "```js\na\nb\n```\n\nc"],
  ["", "p", ["=> a", "Enter", "Enter", "=b"], "> a\n\nb"],
  ["甲乙丙\n\n丁戊", ["p", 1], ["Shift+ArrowDown", "=x"], "甲x戊"],
  ["甲乙丙\n\n- 丁\n- 戊", "p", ["ControlOrMeta+a", "Backspace", "=新"], "新"],
  ["甲乙丙", ["p", 1], ["Shift+ArrowRight", "Enter"], "甲\n\n丙"],
  // A quick Enter after a word belongs to the writer, not to the input method.
  ["- 甲", "li", ["enterAfterWord", "=乙"], "- 甲\n- 乙"],
  // The next word comes where the one stood that was given up.
  ["- [ ] 甲\n\n明天要早起", "li p", ["Enter", "giveUpWord", "=乙"], "- [ ] 甲\n- [ ] 乙\n\n明天要早起"],
  // A word takes the place of whatever is selected, as a letter does.
  ["甲\n\n- 乙", "p", ["ControlOrMeta+a", "composeWord"], "我们"],
  ["| a | b |\n| --- | --- |", "th", ["ControlOrMeta+a", "composeWord"], "我们"],
  ["- [x] 甲乙丙", ["li p", 1], ["Shift+ArrowRight", "composeWord"], "- [x] 甲我们丙"],
  // Of several lines the first one stays for it.
  [
    "- [x] 甲\n- [ ] 乙\n- [ ] 丙",
    ["li p", 0],
    ["Shift+ArrowDown", `Shift+${LINE_END}`, "composeWord"],
    "- [x] 我们\n- [ ] 丙",
  ],
  [
    "甲\n\n- 乙\n- 丙\n\n丁",
    ["li p", 0],
    ["Shift+ArrowDown", `Shift+${LINE_END}`, "composeWord"],
    "甲\n\n- 我们\n\n丁",
  ],
  [
    "1. 甲\n2. 乙\n\n丙",
    ["li p", 0],
    ["Shift+ArrowDown", `Shift+${LINE_END}`, "deleteAndComposeWord"],
    "1. 我们\n\n丙",
  ],
  [TABLE, "th", ["Shift+ArrowDown", "composeWord"], "|  | b |\n| --- | --- |\n| 我们 | d |"],
  ["甲乙", ["p", 1], ["Shift+Enter", "=x"], "甲\nx乙"],
  ["甲\n\n---\n\n乙", "p:last-child", [LINE_START, "Backspace", "Backspace", "=x"], "甲x乙"],
  [
    "| a | b |\n| --- | --- |\n| c | d |",
    "td",
    ["=x", "Tab", "=y", "Tab", "=z"],
    "| a | b |\n| --- | --- |\n| cx | y |\n| z |  |",
  ],
  [
    "| a | b |\n| --- | --- |\n| c | d |",
    ["td", 0],
    ["Shift+ArrowRight", "deleteAndComposeWord", "Tab", "=y"],
    "| a | b |\n| --- | --- |\n| 我们 | y |",
  ],
  [`甲\n\n${TABLE}`, "p", ["Delete", "Delete", "=x"], `甲x\n\n${TABLE}`],
  [`${TABLE}\n\n乙`, [":scope > p", 0], ["Backspace", "Backspace", "=x"], `${TABLE}\n\nx乙`],
  [`甲\n\n${TABLE}\n\n乙`, "p", ["ControlOrMeta+a", "Delete", "=x"], "x"],
  [
    TABLE,
    "th",
    ["ControlOrMeta+v", "composeWord"],
    "| 一 | 二 |\n| --- | --- |\n| 三 | 四我们 |",
    {
      html: "<table><tr><td>一</td><td>二</td></tr><tr><td>三</td><td>四</td></tr></table>",
      text: "一\t二\n三\t四",
    },
  ],
  [
    "甲**乙丙**",
    ["strong", 0],
    ["Shift+ArrowRight", "Shift+ArrowRight", "deleteAndComposeWord"],
    "甲**我们**",
  ],
  ["运行 `npm`", "code", ["=，好"], "运行 `npm，好`"],
  ["[甲乙](https://a.cn)丙", "a", ["=x"], "[甲乙](https://a.cn)x丙"],
  ["甲乙", "p", ["Shift+ArrowLeft", "ControlOrMeta+b", "ArrowRight", "=丙"], "甲**乙丙**"],
  ["前后", ["p", 1], ["ControlOrMeta+v", "=x"], "前一\n\n二x后", { text: "一\n\n二" }],
  [
    "",
    "p",
    ["ControlOrMeta+v", "=x"],
    "- 乙\n- 丙x",
    { html: "<ul><li>乙</li><li>丙</li></ul>", text: "乙\n丙" },
  ],
  ["前后", ["p", 1], ["ControlOrMeta+v", "=x"], "前\n\n- 一\n- 二\n\nx后", { text: "- 一\n- 二" }],
  [
    "甲\n\n乙",
    "p",
    ["Enter", "ControlOrMeta+v", "=x"],
    "甲\n\n1. 一\n2. 二x\n\n乙",
    { text: "1. 一\n2. 二" },
  ],
  ["", "p", ["ControlOrMeta+v", "=x"], "J. Smith 来信x", { text: "J. Smith 来信" }],
  ["甲乙丙", ["p", 2], ["Shift+ArrowLeft", "ControlOrMeta+x", "ArrowRight", "ControlOrMeta+v"], "甲丙乙"],
  ["甲", "p", [LINE_END, "=乙", "ControlOrMeta+z", "=丙"], "甲丙"],
  ["甲", "p", ["pastePicture", "=x"], PICTURE],
];

inEveryEngine(() => {
  test("writing cloud notes", async ({ hands, backend, account }) => {
    const notes = await Promise.all(
      ROWS.map(([content]) =>
        backend.call<CloudNote>(account, "/cloud-notes", { title: LONG_TITLE, content }),
      ),
    );
    const contentOf = async (index: number) =>
      (await backend.call<CloudNote>(account, `/cloud-notes/${notes[index]?.id}`)).content;
    const isOpen = (index: number) =>
      appears(hands, `[data-note-id="${notes[index]?.id}"] [contenteditable=true]`);

    await hands.open(`${backend.origin}/#/cloud-notes`);
    for (const [index, [, place, keys, , copied]] of ROWS.entries()) {
      await go(hands, `/cloud-notes?note=${notes[index]?.id}`);
      await isOpen(index);
      if (copied) await copy(hands, copied);
      await caret(hands, EDITOR, place);
      await write(hands, keys);
    }
    for (const [index, [content, , keys, stored]] of ROWS.entries()) {
      const markdown = expect.soft.poll(() => contentOf(index), `${content} + ${keys.join(" ")}`);
      await (stored instanceof RegExp ? markdown.toMatch(stored) : markdown.toBe(stored));
    }

    await go(hands, `/cloud-notes?note=${notes[0]?.id}`);
    await isOpen(0);
    const hiddenTitle = await hands.run(() => {
      const field = document.querySelector("[aria-label=笔记名称]");
      return field && field.scrollHeight - field.clientHeight;
    });
    expect(hiddenTitle, "pixels of the title that the field hides").toBeLessThan(5);
    await caret(hands, EDITOR, "h1");
    await write(hands, ["=甲"]);
    await hands.open(`${backend.origin}/?again#/cloud-notes?note=${notes[0]?.id}`);
    await isOpen(0);
    await caret(hands, EDITOR, "h1");
    await write(hands, ["=乙"]);
    await go(hands, "/habits");
    await expect.poll(() => contentOf(0)).toBe("# 标题甲乙\n\n正文，**重**点");
  });
});
