import { pathToFileURL } from "node:url";
import type { Locator } from "@playwright/test";
import { card, exportAs, write } from "./support/notes";
import { expect, test } from "./support/test";

const TEXTS = [
  "<script>hit()</script><img src=x onerror=hit()>",
  "https://x.cn/![a](https://y.cn/?/onmouseover=alert`hit()`//)",
  'https://x.cn/"onmouseover="hit()',
  "https://x.cn/'onmouseover='hit()' #'onclick='hit()'",
  "[x](javascript:hit()) javascript:hit()",
  '![x](javascript:hit()) !["onload="hit()](https://y.cn/a.png)',
  '![x](https://y.cn/a.png"onerror="hit()")',
  '![`a`](/uploads/a.png) ![```"onload=hit()```](/uploads/b.png)',
  '[" onclick="hit()](/uploads/a.pdf) [a](/uploads/a.pdf"onclick="hit())',
  '[[note:1|" onclick="hit()]] [[note:1"onclick="hit()]]',
  "[[note:1|<img src=x onerror=hit()>]]",
  "NOTECODETOKEN0END NOTEIMGTOKEN0END \uFDD00\uFDD1 `\uFDD00\uFDD1`",
  '```<svg onload=hit()>``` ```"><script>hit()</script>',
  "# <b onclick=hit()>x\n> <i>\n- </div></article><script>hit()</script>\n1. **<u>**~~*",
  "&lt;img src=x onerror=hit()&gt; &#60;script&#62;hit()&#60;/script&#62;",
  "<style>*{display:none}</style><base href=//evil.cn><iframe srcdoc=x>",
  '<a href="javascript:hit()">a</a> [[note:1|<svg onload=hit()>]] #a"onclick="hit()',
  "半开的 ```<img src=x onerror=hit()> **[![ [[note:1| ~~` <!-- </textarea></style>",
];

const NAMES = "a blockquote br button code del div em h1 h2 h3 h4 hr img pre span strong".split(" ");
const ATTRIBUTES = "alt class data-note-link-id data-note-list-item href loading rel src target type".split(
  " ",
);
const ADDRESS =
  /^(https:\/\/[xy]\.cn\/|(http:\/\/127\.0\.0\.1:\d+)?\/(api\/notes\/images\/|#\/notes\?note=)|#note-)/;

const numbered = (index: number) => `第${index}条。`;

/** Pokes every element of a rendered note, expects only what the renderer makes, and gives the note's place in the table. */
async function expectHarmless(note: Locator, where: string) {
  const found = await note.evaluate((root) => {
    const elements = [...root.querySelectorAll("*")];
    for (const element of elements) {
      for (const event of ["mouseover", "click", "focus", "error", "load"]) {
        element.addEventListener(event, (fired) => fired.preventDefault(), { once: true });
        element.dispatchEvent(new Event(event, { cancelable: true }));
      }
    }
    return {
      names: elements.map(({ localName }) => localName),
      attributes: elements.flatMap((element) => element.getAttributeNames()),
      addresses: elements.flatMap(
        (element) => element.getAttribute("href") ?? element.getAttribute("src") ?? [],
      ),
      text: root.textContent,
    };
  });
  const index = Number(/^第(\d+)条/.exec(found.text)?.[1]);
  const text = TEXTS[index] ?? "";
  expect(
    {
      names: found.names.filter((name) => !NAMES.includes(name)),
      attributes: found.attributes.filter((name) => !ATTRIBUTES.includes(name)),
      addresses: found.addresses.filter((address) => !ADDRESS.test(address)),
      brackets: found.text.split("<").length,
    },
    `${where}: ${text}`,
  ).toEqual({ names: [], attributes: [], addresses: [], brackets: text.split("<").length });
  return index;
}

test("hostile notes show as text and run nothing: on cards, in both panels, in the review and in the export", async ({
  page,
  context,
  backend,
  account,
}) => {
  test.slow();
  for (const [index, text] of TEXTS.entries()) await write(backend, account, `${numbered(index)}\n${text}`);
  const hits: string[] = [];
  await context.exposeBinding("hit", (source) => hits.push(source.page.url()));
  context.on("dialog", (dialog) => hits.push(dialog.message()) && dialog.dismiss());
  await context.route(/\/\/(x|y|evil)\.cn/, (route) => {
    if (route.request().url().includes("evil")) hits.push(route.request().url());
    return route.abort();
  });
  const expectAllHarmless = async (notes: Locator, where: string) => {
    await expect(notes).toHaveCount(TEXTS.length);
    for (const note of await notes.all()) await expectHarmless(note, where);
  };

  await page.goto("/#/notes");
  await expectAllHarmless(page.getByRole("article").locator(".note-text"), "card");

  const shown = page.getByRole("dialog").locator(".note-text");
  for (const index of TEXTS.keys()) {
    await card(page, numbered(index)).press("Enter");
    expect(await expectHarmless(shown, "follow-ups")).toBe(index);
    await page.getByRole("button", { name: "编辑原记录" }).press("Enter");
    await page.getByRole("button", { name: "预览" }).press("Enter");
    expect(await expectHarmless(shown, "preview")).toBe(index);
    await page.keyboard.press("Escape");
  }

  await page.getByRole("button", { name: "每日回顾" }).click();
  await page.getByLabel("回顾条数").selectOption("24");
  const queue = page.getByRole("region", { name: "回顾队列" });
  for (let place = 1; place <= TEXTS.length; place++) {
    await expect(queue).toContainText(` · ${place}/${TEXTS.length}`);
    await expectHarmless(queue.locator(".note-text"), "review");
    if (place < TEXTS.length) await queue.getByRole("button", { name: "下一条" }).press("Enter");
  }

  const path = await exportAs(page, "HTML");
  const file = await context.newPage();
  await file.goto(pathToFileURL(path).href);
  await expectAllHarmless(file.locator("body > article > .content"), "export");
  expect(hits).toEqual([]);
});
