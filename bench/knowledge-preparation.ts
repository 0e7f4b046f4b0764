import { register } from "../tests/support/test";
import {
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
  await backend.call(account, `/knowledge-preparation/sources/${made.sources[0]}/extract`, {});
  const page = await openPage(tools, account);
  await openToPaint(page, ADDRESS, ROW);
  const nextPoll = () => page.waitForResponse("**/api/knowledge-preparation/workspace");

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
  };
}

export async function knowledgePreparation(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([openPreparation(tools, 50), openPreparation(tools, 2000)]);
  const opening = await interleaved(7, both, (opened) => opened.opening());
  const searching = await interleaved(TOPICS.length, both, (opened, run) => opened.searching(run));
  const { components, mutations } = await both[1].polling();
  return [
    ratioRow("Opening knowledge preparation, 2,000 sources against 50", opening, 3),
    ratioRow("Searching the inbox, 2,000 sources against 50", searching, 3),
    {
      what: "Drawn by a poll that finds nothing new in preparation",
      value: components + mutations,
      unit: "draws",
      limit: 0,
    },
  ];
}
