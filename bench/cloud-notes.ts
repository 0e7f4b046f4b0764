/*
 * Compares the cloud notes of an account with 100 notes and one with 5,000: opening, switching the
 * notebook and searching, then the storing of many task lines and the drawing of an idle poll.
 * Each account keeps one page for switching, searching and polling, so a run starts from what the
 * last one left; opening takes a fresh page. The steps run in the order of STEPS, and a step's key
 * is the name of the method called.
 */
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

const STEPS = [
  { key: "opening", what: "Opening the cloud notes" },
  { key: "switching", what: "Switching the notebook" },
  { key: "searching", what: "Searching the cloud notes" },
] as const;
/** The search waits this long before it asks, whatever the number of notes: no part of any time. */
const PAUSE_MS = 220;
const TOPICS = ["读书", "项目", "复盘", "旅行", "健康", "写作", "理财"];
const [ADDRESS, ROW] = ["/#/cloud-notes", "[data-note-id]"];

async function openCloudNotes(tools: Tools, notes: number) {
  const account = await register(tools.backend);
  await tools.backend.lever("cloud-notes", { user: account.user.id, notes, notebooks: 5 });
  const page = await openPage(tools, account);
  await openToPaint(page, ADDRESS, ROW);
  const nextPoll = () => page.waitForResponse("**/api/cloud-notes/state");

  return {
    opening: () => withNewPage(tools, account, (fresh) => openToPaint(fresh, ADDRESS, ROW)),
    async switching(run: number) {
      // Run numbers 0 to 6 give 1, 2, 3, 4, 5, 1, 2: neighbouring runs differ, so each click leads
      // to another notebook.
      const number = (run % 5) + 1;
      const click = await aimAt(page.getByRole("button", { name: `笔记本 ${number}`, exact: true }));
      // The server's order, first chapter first: not the rows that stand in until it answers.
      const shown = showing(
        (title) => document.querySelector("[data-note-id]")?.textContent.startsWith(title),
        `第 ${number} 章`,
      );
      return inputToPaint(page, click, shown);
    },
    async searching(run: number) {
      const topic = TOPICS[run] ?? "";
      const field = page.getByRole("searchbox", { name: "搜索云笔记" });
      if (!(await field.isVisible())) {
        await page.getByRole("button", { name: "全部笔记" }).click();
        await page.getByRole("button", { name: "搜索和排序" }).click();
      }
      // An open field is used again by later runs, so the new words have to replace the old ones.
      await field.selectText();
      const shown = showing((wanted) => {
        const rows = [...document.querySelectorAll("[data-note-id]")];
        // every() holds for an empty list, so without the count a cleared list would pass as the
        // result.
        return rows.length > 0 && rows.every((row) => row.textContent.includes(wanted));
      }, topic);
      // The pause would hide a difference: 300 ms against 260 is a ratio of 1.15, but 80 against
      // 40 is 2.
      return (await inputToPaint(page, () => page.keyboard.insertText(`"章 ${topic}"`), shown)) - PAUSE_MS;
    },
    /** A poll has ended when the next one begins. */
    polling: () => nextPoll().then(() => drawsOf(page, () => nextPoll().then(nextPoll))),
  };
}

/** Milliseconds until the server has made a task of each line. */
async function storing({ backend }: Tools, lines: number) {
  const account = await register(backend);
  const content = Array.from({ length: lines }, (_, at) => `- [ ] 第 ${at} 件`).join("\n");
  const start = performance.now();
  await backend.call(account, "/cloud-notes", { content });
  return performance.now() - start;
}

export async function cloudNotes(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([openCloudNotes(tools, 100), openCloudNotes(tools, 5000)]);
  const rows: Row[] = [];
  for (const { key, what } of STEPS) {
    const times = await interleaved(TOPICS.length, both, (opened, run) => opened[key](run));
    rows.push(ratioRow(`${what}, 5,000 notes against 100`, times, 2));
  }
  // Four times the lines: linear work gives a ratio near 4, quadratic near 16, and the limit of 8
  // lies between.
  const stored = await interleaved(5, [5000, 20_000], (lines) => storing(tools, lines));
  rows.push(ratioRow("Storing a cloud note with 20,000 new task lines, against 5,000", stored, 8));
  const { components, mutations } = await both[1].polling();
  return [
    ...rows,
    {
      what: "Drawn by a poll that finds no new cloud note",
      value: components + mutations,
      unit: "draws",
      limit: 0,
    },
  ];
}
