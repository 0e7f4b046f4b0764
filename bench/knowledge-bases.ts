/*
 * Compares a knowledge base of 50 pages with one of 2,000 in the browser, and counts how often the
 * large one's graph is laid out while it is moved. openBase gives each size its own account, page
 * and actions, and knowledgeBases hands these to interleaved and turns the times into rows.
 * Panning comes last and only on the large base, because it replaces Math.cos in the page that the
 * searches use.
 */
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

const TOPICS = ["产品", "技术", "管理", "写作", "健康", "理财", "阅读"];
const ROW = "[aria-label=知识内容] li";

/** A layout begins by putting its second star at this angle. */
function countLayouts() {
  // The true cosine is kept in a local, or the replacement would call itself without end. The
  // function is sent to the browser as text, so it can use nothing from the module around it.
  const { cos } = Math;
  const counter = { layouts: 0 };
  Math.cos = (angle) => {
    if (angle === 2.39996) counter.layouts += 1;
    return cos(angle);
  };
  return counter;
}

async function openBase(tools: Tools, pages: number) {
  const account = await register(tools.backend);
  const { base } = await tools.backend.lever<{ base: number }>("knowledge", {
    user: account.user.id,
    sources: pages,
    pages,
  });
  const address = `/#/knowledge-bases?base=${base}`;
  const page = await openPage(tools, account);
  await openToPaint(page, address, ROW);

  return {
    opening: () => withNewPage(tools, account, (fresh) => openToPaint(fresh, address, ROW)),
    async searching(run: number) {
      const topic = TOPICS[run] ?? "";
      await page.getByRole("searchbox", { name: "搜索知识" }).selectText();
      const shown = showing(
        ({ row, wanted }) => {
          const rows = [...document.querySelectorAll(row)];
          // An empty list would pass every() at once, so at least one row has to be there.
          return rows.length > 0 && rows.every(({ textContent }) => textContent.includes(wanted));
        },
        { row: ROW, wanted: topic },
      );
      return inputToPaint(page, () => page.keyboard.insertText(topic), shown);
    },
    async panning() {
      // The handle points at the live object in the page, so layouts() reads the present count. It
      // has to be in place before the graph is opened.
      const counter = await page.evaluateHandle(countLayouts);
      const layouts = () => counter.evaluate((counted) => counted.layouts);
      await page.getByRole("button", { name: "知识图谱" }).click();
      await page.getByRole("group", { name: "知识关系图" }).hover({ position: { x: 4, y: 4 } });
      const before = await layouts();
      // Twenty moves and one zoom make the 21 steps. Waiting for a scale of 1.25 and a translation
      // other than 0 0 shows that both the drag and the zoom have taken effect.
      const { components } = await drawsOf(page, async () => {
        await page.mouse.down();
        await page.mouse.move(900, 400, { steps: 20 });
        await page.mouse.up();
        await page.getByRole("button", { name: "放大图谱" }).click();
        await page.locator('svg > g[transform$="scale(1.25)"]:not([transform^="translate(0 0)"])').waitFor();
      });
      // A counter that missed the opening's layout would miss every other, too.
      return { layouts: before > 0 ? (await layouts()) - before : Number.NaN, components };
    },
  };
}

export async function knowledgeBases(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([openBase(tools, 50), openBase(tools, 2000)]);
  const opening = await interleaved(TOPICS.length, both, (base) => base.opening());
  const searching = await interleaved(TOPICS.length, both, (base, run) => base.searching(run));
  const { layouts, components } = await both[1].panning();
  return [
    ratioRow("Opening a knowledge base, 2,000 pages and sources against 50", opening, 3),
    ratioRow("Searching its catalogue, 2,000 pages against 50", searching, 3),
    {
      what: "Layouts computed by panning and zooming the graph",
      value: layouts,
      unit: "",
      limit: 0,
      detail: `${components} components drawn in 21 steps`,
    },
  ];
}
