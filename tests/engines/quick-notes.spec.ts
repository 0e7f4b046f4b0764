import type { QuickNote } from "common/notes";
import { LINE_START } from "../support/keys";
import { appears, type Copied, click, copy, expect, inEveryEngine, test, write } from "./test";

const COMPOSER = "[aria-label=记录随手记]";
const PANEL = "[aria-label=编辑随手记]";

type Row = [keys: string[], stored: string, copied?: Copied];

/** What is typed into an empty editor, and the text of the note then. */
const ROWS: Row[] = [
  [["=- 买书", "Enter", "=还书", "Enter", "Enter", "=完"], "- 买书\n- 还书\n完"],
  [["=1. 一", "Enter", "=二", "Tab", "Enter", "=三", "Shift+Tab"], "1. 一\n   1. 二\n2. 三"],
  [["=- 甲", "Enter", "=乙", LINE_START, "=x"], "- 甲\nx- 乙"],
  // A quick Enter after a word belongs to the writer, not to the input method.
  [["=- 甲", "enterAfterWord", "=乙"], "- 甲\n- 乙"],
  [["=甲乙", "Shift+ArrowLeft", "ControlOrMeta+b", "ArrowRight", "=丙"], "甲**乙丙**"],
  [["=甲", "Enter", "=乙丙", "Shift+ArrowUp", "=x"], "甲x"],
  [
    ["=- 甲", "Enter", "=乙", "ControlOrMeta+a", "ControlOrMeta+b", "ArrowRight", "=丙"],
    "- **甲**\n- **乙**丙",
  ],
  [["=甲乙丙", "ArrowLeft", "Shift+ArrowLeft", "ControlOrMeta+x", "ArrowRight", "ControlOrMeta+v"], "甲丙乙"],
  [
    ["=前后", "ArrowLeft", "ControlOrMeta+v", "=x"],
    "前中\n**重**x后",
    { text: "中\n**重**", html: "<p>中</p><p><b>重</b></p>" },
  ],
  [
    ["=看这里", "Shift+ArrowLeft", "Shift+ArrowLeft", "ControlOrMeta+v"],
    "看[这里](https://a.cn)",
    { text: "https://a.cn" },
  ],
  [["=甲，", "Enter", "Enter", "=乙。", "Backspace", "Backspace", "Backspace", "=x"], "甲，\nx"],
  [["=读完 #读书/小说 了"], "读完 #读书/小说 了"],
];

inEveryEngine(() => {
  test("writing quick notes", async ({ hands, backend, account }) => {
    const newest = async () => (await backend.call<QuickNote[]>(account, "/notes"))[0];
    async function writeRow([keys, , copied]: Row, editor: string) {
      if (copied) await copy(hands, copied);
      await click(hands, editor);
      await write(hands, ["ControlOrMeta+a", "Delete", ...keys]);
    }

    await hands.open(`${backend.origin}/#/notes`);
    await appears(hands, COMPOSER);
    for (const row of ROWS) {
      await writeRow(row, COMPOSER);
      await write(hands, ["ControlOrMeta+Enter"]);
      await expect.soft.poll(async () => (await newest())?.content, row[0].join(" ")).toBe(row[1]);
    }
    expect((await newest())?.tags).toEqual(["读书/小说"]);

    const card = '[aria-label^="打开随手记 读完"]';
    await appears(hands, card);
    await hands.run((card) => document.querySelector<HTMLElement>(card)?.focus(), card);
    await write(hands, ["Enter"]);
    const pressEdit = () =>
      hands.run(() => {
        const buttons = [...document.querySelectorAll("button")];
        const edit = buttons.find(({ textContent }) => textContent === "编辑原记录");
        edit?.click();
        return edit !== undefined;
      });
    await expect.poll(pressEdit).toBe(true);
    await appears(hands, PANEL);
    for (const row of ROWS) {
      await writeRow(row, PANEL);
      await expect.soft.poll(async () => (await newest())?.content, `edit: ${row[0].join(" ")}`).toBe(row[1]);
    }
  });
});
