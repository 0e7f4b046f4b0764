/*
 * Times the reading shelf with 20 books and 200 highlights against 2,000 books and 50,000.
 * openShelf fills an account, opens its notes and returns an action for each key of STEPS, which
 * reading runs in that order on both shelves. The two searches go through search(), which takes
 * the list's own wait off the time.
 */
import { register } from "../tests/support/test";
import {
  aimAt,
  inputToPaint,
  interleaved,
  openPage,
  openToPaint,
  type Pair,
  type Row,
  ratioRow,
  showing,
  type Tools,
  withNewPage,
} from "./tools";

const STEPS = [
  { key: "opening", what: "Opening the shelf", limit: 3 },
  { key: "commonWord", what: "Searching the highlights for a common word", limit: 2 },
  { key: "oldestNote", what: "Searching them for one of the oldest", limit: 2 },
  { key: "nextPage", what: "Loading their next page", limit: 2 },
] as const;
/** The list waits this long before it asks, whatever its size: no part of any time. */
const PAUSE_MS = 200;

/** Each stands in a seventh of the notes, about a page of the small shelf, and no note has two. */
const WORDS = ["分量", "捷径", "偶然", "不妨", "多余", "明天", "耐心"];

const allNotesHold = (text: string) =>
  showing((wanted) => {
    const notes = [...document.querySelectorAll("article")];
    return notes.length > 0 && notes.every((note) => note.textContent.includes(wanted));
  }, text);

async function openShelf(tools: Tools, books: number, notesEach: number) {
  const account = await register(tools.backend);
  await tools.backend.lever("reading-shelf", { user: account.user.id, books, notesEach });
  const page = await openPage(tools, account);
  await openToPaint(page, "/#/reading/notes", "article");
  const field = page.getByRole("searchbox", { name: "搜索阅读笔记" });

  async function search(text: string) {
    // Selecting the old text makes insertText replace it.
    await field.selectText();
    return (await inputToPaint(page, () => page.keyboard.insertText(text), allNotesHold(text))) - PAUSE_MS;
  }

  return {
    opening: () => withNewPage(tools, account, (fresh) => openToPaint(fresh, "/#/reading", "article")),
    commonWord: (run: number) => search(WORDS[run] ?? ""),
    // The brackets make the label exact: without the closing one, 0-1 would also be found in 0-10.
    oldestNote: (run: number) => search(`（0-${run}）`),
    async nextPage() {
      // Without the reload the 60th article could still be there from the run before, and the wait
      // would end at once. It also clears away what the searches left.
      await page.reload();
      const click = await aimAt(page.getByRole("button", { name: "加载更多笔记" }));
      return inputToPaint(page, click, "article:nth-of-type(60)");
    },
  };
}

export async function reading(tools: Tools): Promise<Row[]> {
  // A word that stands in a seventh of the notes matches about 28 of the 200 and about 7,100 of
  // the 50,000.
  const both: Pair<Awaited<ReturnType<typeof openShelf>>> = [
    await openShelf(tools, 20, 10),
    await openShelf(tools, 2000, 25),
  ];
  const rows: Row[] = [];
  for (const { key, what, limit } of STEPS) {
    const times = await interleaved(WORDS.length, both, (opened, run) => opened[key](run));
    rows.push(ratioRow(`${what}, 2,000 books and 50,000 highlights against 20 and 200`, times, limit));
  }
  return rows;
}
