/*
 * Times what a user does with quick notes, with 100 of them against 10,000. openNotes prepares an
 * account and a page for each size and returns one method for each key of STEPS, which notes calls
 * in that order on both. All but the opening share that page, so a step starts from what the one
 * before has left. The fixed pause is taken off, for it would hide the difference: 20 ms against
 * 60 is threefold, but 200 against 240 only 1.2.
 */
import { register } from "../tests/support/test";
import {
  aimAt,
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

const STEPS = [
  { key: "opening", what: "Opening the quick notes" },
  { key: "filtering", what: "Filtering them by a tag" },
  { key: "searching", what: "Searching them" },
  { key: "typing", what: "Ten letters typed into the composer" },
] as const;
/** The stream waits this long before it asks, whatever the number of notes: no part of any time. */
const PAUSE_MS = 180;

/** Another one each time, since answers are kept for a while. No note has two that follow each other. */
const TAGS = ["复盘", "读书", "生活", "健康/跑步", "旅行", "设计", "工作"];
const WORDS = ["茉莉", "牛腩", "配速", "灰度", "置身事内", "鞋带", "通行证"];

const allNotesHold = (text: string) =>
  showing((wanted) => {
    // The text comes in as an argument because the check runs in the browser. An empty list does
    // not count, since every() holds for it at once.
    const notes = [...document.querySelectorAll("article")];
    return notes.length > 0 && notes.every((note) => note.textContent.includes(wanted));
  }, text);

async function openNotes(tools: Tools, notes: number) {
  const account = await register(tools.backend);
  await tools.backend.lever("notes", { user: account.user.id, notes });
  const page = await openPage(tools, account);
  await openToPaint(page, "/#/notes", "article");

  return {
    async opening() {
      return (
        (await withNewPage(tools, account, (fresh) => openToPaint(fresh, "/#/notes", "article"))) - PAUSE_MS
      );
    },
    async filtering(run: number) {
      const name = `#${TAGS[run]}`;
      const click = await aimAt(page.getByRole("button", { name }).first());
      return (await inputToPaint(page, click, allNotesHold(name))) - PAUSE_MS;
    },
    async searching(run: number) {
      const word = WORDS[run] ?? "";
      const field = page.getByRole("searchbox", { name: "搜索随手记" });
      // The field may be hidden behind a button of the same name, and opening it is not timed.
      if (!(await field.isVisible())) await page.getByRole("button", { name: "搜索随手记" }).click();
      await field.selectText();
      return (await inputToPaint(page, () => page.keyboard.insertText(word), allNotesHold(word))) - PAUSE_MS;
    },
    async typing() {
      // fill() puts the same text back in each run, so letters from earlier runs do not pile up.
      await page.getByRole("textbox", { name: "记录随手记" }).fill("记");
      let time = 0;
      for (const letter of "abcdefghij") {
        // The ten letters differ, so the one typed before cannot satisfy the check for the next.
        const typed = showing((last) => document.activeElement?.textContent.endsWith(last), letter);
        time += await inputToPaint(page, () => page.keyboard.press(letter), typed);
      }
      return time;
    },
  };
}

export async function notes(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([openNotes(tools, 100), openNotes(tools, 10_000)]);
  const rows: Row[] = [];
  for (const { key, what } of STEPS) {
    const times = await interleaved(TAGS.length, both, (opened, run) => opened[key](run));
    rows.push(ratioRow(`${what}, 10,000 notes against 100`, times, 2));
  }
  return rows;
}
