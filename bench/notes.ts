import type { Page } from "@playwright/test";
import { register } from "../tests/support/test";
import { middle, openPage, type Row, type Tools } from "./tools";

const SIZES = { few: 100, many: 10_000 };
/** How much longer it may take with many notes. */
const TIMES_LONGER = 2;
const STEPS = [
  { key: "opening", what: "Opening the quick notes" },
  { key: "filtering", what: "Filtering them by a tag" },
  { key: "searching", what: "Searching them" },
  { key: "typing", what: "Ten letters typed into the composer" },
] as const;

/** Another one each time, since answers are kept for a while. No note has two that follow each other. */
const TAGS = ["复盘", "读书", "生活", "健康/跑步", "旅行", "设计", "工作"];
const WORDS = ["茉莉", "牛腩", "配速", "灰度", "置身事内", "鞋带", "通行证"];

/** The time until a note with this text is the first on show. */
async function until(page: Page, text: string, action: () => Promise<void>) {
  const start = performance.now();
  await action();
  await page.waitForFunction(
    (wanted) => document.querySelector("article")?.textContent.includes(wanted),
    text,
  );
  return performance.now() - start;
}

async function openNotes(tools: Tools, notes: number) {
  const account = await register(tools.backend);
  await tools.backend.lever("notes", { user: account.user.id, notes });

  const page = await openPage(tools, account);
  await page.goto("/#/notes");
  const composer = page.getByRole("textbox", { name: "记录随手记" });
  await composer.waitFor();

  return {
    async opening() {
      const opened = await openPage(tools, account);
      const time = await until(opened, "", async () => void (await opened.goto("/#/notes")));
      await opened.context().close();
      return time;
    },
    filtering(run: number) {
      const tag = TAGS[run] ?? "";
      return until(page, `#${tag}`, () =>
        page
          .getByRole("button", { name: `#${tag}` })
          .first()
          .click(),
      );
    },
    async searching(run: number) {
      const word = WORDS[run] ?? "";
      const field = page.getByRole("searchbox", { name: "搜索随手记" });
      if (!(await field.isVisible())) await page.getByRole("button", { name: "搜索随手记" }).click();
      return until(page, word, () => field.fill(word));
    },
    async typing() {
      await composer.fill("");
      const start = performance.now();
      await page.keyboard.type("abcdefghij");
      await composer.getByText("abcdefghij").waitFor();
      return performance.now() - start;
    },
  };
}

export async function notes(tools: Tools): Promise<Row[]> {
  const few = await openNotes(tools, SIZES.few);
  const many = await openNotes(tools, SIZES.many);
  const rows: Row[] = [];
  for (const { key, what } of STEPS) {
    const times = { few: [] as number[], many: [] as number[] };
    for (let run = 0; run < TAGS.length; run++) {
      times.few.push(await few[key](run));
      times.many.push(await many[key](run));
    }
    const small = middle(times.few);
    rows.push(
      { what: `${what}, ${SIZES.few} notes`, value: small, unit: "ms" },
      {
        what: `${what}, ${SIZES.many} notes`,
        value: middle(times.many),
        unit: "ms",
        limit: Math.round(small * TIMES_LONGER),
      },
    );
  }
  return rows;
}
