/*
 * Times the preparation page with 50 sources against 2,000, then a single source of about 5,000
 * characters against one of 450,000. openPreparation and openSource each register an account, fill
 * it and return the actions that knowledgePreparation measures. The page they open stays open, and
 * its state carries over from run to run: a search replaces the one before, and typed letters pile
 * up. Polls are judged by what they draw and send, not by their time.
 */
import type { Page } from "@playwright/test";
import { register } from "../tests/support/test";
import {
  aimAt,
  drawsOf,
  inputToPaint,
  interleaved,
  openPage,
  openToPaint,
  type Row,
  ratioRow,
  showing,
  type Tools,
  withNewPage,
} from "./tools";

const ADDRESS = "/#/knowledge";
const ROW = "[data-entry=source]";
const TOPICS = ["产品", "技术", "管理", "写作", "健康", "理财", "阅读"];

async function openPreparation(tools: Tools, sources: number) {
  const { backend } = tools;
  const account = await register(backend);
  const user = account.user.id;
  const made = await backend.lever<{ sources: number[] }>("knowledge", {
    user,
    sources,
    cards: sources / 10,
  });
  // The page polls only while a job is open.
  await backend.lever("knowledge-hold", { user });
  // The job needs the id of a source that the lever has made, and it is started before the page
  // opens, so that the page finds it there.
  await backend.call(account, `/knowledge-preparation/sources/${made.sources[0]}/extract`, {});
  const page = await openPage(tools, account);
  await openToPaint(page, ADDRESS, ROW);
  const nextPoll = () => page.waitForResponse("**/api/knowledge-preparation/workspace*");

  return {
    opening: () => withNewPage(tools, account, (fresh) => openToPaint(fresh, ADDRESS, ROW)),
    async searching(run: number) {
      const topic = TOPICS[run] ?? "";
      await page.getByLabel("搜索知识整理").selectText();
      const shown = showing((wanted) => {
        const rows = [...document.querySelectorAll("[data-entry]")];
        return rows.length > 0 && rows.every((row) => row.textContent.includes(wanted));
      }, topic);
      return inputToPaint(page, () => page.keyboard.insertText(topic), shown);
    },
    /** A poll has ended when the next one begins. */
    polling: () => nextPoll().then(() => drawsOf(page, () => nextPoll().then(nextPoll))),
    kilobytesOfPoll: async () => (await (await nextPoll()).body()).length / 1000,
  };
}

const SENTENCE = "先把问题写下来，再动手去找答案，一次只改一处，才知道是哪一处起了作用。";

/** A source of that many characters beside a short one. */
async function openSource(tools: Tools, length: number) {
  const { backend } = tools;
  const account = await register(backend);
  // Each line holds the sentence of 35 characters twice, a number, a colon and a line break, 73 to
  // 76 in all. So 450,000 makes 6,000 lines, and 5,000 makes 66, as Array.from drops the fraction
  // of 66.67.
  const lines = Array.from({ length: length / 75 }, (_, index) => `${index}：${SENTENCE}${SENTENCE}`);
  for (const [title, content] of [
    ["长文", lines.join("\n")],
    ["便条", "买菜。"],
  ])
    await backend.call(account, "/knowledge-preparation/sources", { title, content });
  const row = (page: Page, title: string) => page.getByRole("button", { name: title });

  const page = await openPage(tools, account);
  await openToPaint(page, ADDRESS, ROW);
  await row(page, "长文").click();
  await page.getByRole("button", { name: "校正或补充正文" }).click();
  // The caret goes to the very start, so the letters of typing() gather there and the text begins
  // with them.
  await page.getByLabel("资料正文").press("ControlOrMeta+Home");
  let typed = "";

  return {
    /** From the short one, so that the pane's code is there and only the text's own cost is left. */
    opening: () =>
      withNewPage(tools, account, async (fresh) => {
        await openToPaint(fresh, ADDRESS, ROW);
        await row(fresh, "便条").click();
        await fresh.getByText("买菜。").first().waitFor();
        // The row is found before inputToPaint is called. The short note begins with other words,
        // so isText cannot hold until the long one is shown.
        const click = await aimAt(row(fresh, "长文"));
        const isText = showing(
          (beginning) =>
            document
              .querySelector("[aria-label=可整理正文] > :last-child")
              ?.textContent.startsWith(beginning),
          `0：${SENTENCE}`,
        );
        return inputToPaint(fresh, click, isText);
      }),
    async typing() {
      // After three runs the text has to begin with aaa. Looking for a single a would succeed at
      // once from the second run on, before the new letter is there.
      typed += "a";
      const stands = showing((wanted) => {
        const field = document.activeElement;
        // A textarea keeps its text in value. For another kind of field the first child is enough,
        // as only the beginning is compared.
        const text =
          field instanceof HTMLTextAreaElement ? field.value : field?.firstElementChild?.textContent;
        return text?.startsWith(wanted);
      }, typed);
      return inputToPaint(page, () => page.keyboard.press("a"), stands);
    },
  };
}

export async function knowledgePreparation(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([openPreparation(tools, 50), openPreparation(tools, 2000)]);
  const opening = await interleaved(7, both, (opened) => opened.opening());
  const searching = await interleaved(TOPICS.length, both, (opened, run) => opened.searching(run));
  // The count opens with one answer and closes two answers later, so the middle poll falls inside
  // it as a whole.
  const { components, mutations } = await both[1].polling();
  const kilobytes = await both[1].kilobytesOfPoll();
  const sources = await Promise.all([openSource(tools, 5000), openSource(tools, 450_000)]);
  const openingText = await interleaved(9, sources, (source) => source.opening());
  const typing = await interleaved(200, sources, (source) => source.typing());
  return [
    ratioRow("Opening knowledge preparation, 2,000 sources against 50", opening, 3),
    ratioRow("Searching the inbox, 2,000 sources against 50", searching, 3),
    {
      what: "Drawn by a poll that finds nothing new in preparation",
      value: components + mutations,
      unit: "draws",
      limit: 0,
    },
    { what: "Sent by such a poll, with 200 cards", value: kilobytes, unit: "kB", limit: 10 },
    ratioRow("Opening a source, 450,000 characters against 5,000", openingText, 2),
    ratioRow("A letter typed into its correction", typing, 1.3),
  ];
}
