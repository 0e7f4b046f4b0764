/*
 * Measures how the usage report bears a long history. Two accounts are set up alike, one with a
 * single day of activity and one with 90, and each keeps a page that already shows the report.
 * Interleaved runs then time its painting and the server's answer.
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
} from "./tools";

const barsFor = (days: number) =>
  showing((count) => document.querySelectorAll("[aria-label=每日活跃时长] button").length === count, days);

async function openReport(tools: Tools, days: number) {
  const account = await register(tools.backend);
  await tools.backend.lever("usage", { user: account.user.id, days });
  async function asking() {
    const start = performance.now();
    await tools.backend.call(account, "/usage/insights?days=90&time_zone=Asia/Shanghai");
    return performance.now() - start;
  }
  // The server tallies each hour's events once, when a report first needs them.
  const first = await asking();
  // Opened after `first` is taken: showing the report here earlier would have the tally done
  // before it is timed.
  const page = await openPage(tools, account);
  await openToPaint(page, "/#/usage-insights", barsFor(30));

  async function choose(period: number) {
    const click = await aimAt(page.getByRole("button", { name: `${period} 天`, exact: true }));
    return inputToPaint(page, click, barsFor(period));
  }

  // Choosing 7 days first takes the 90 bars away, so that they cannot count as shown before the
  // measured click. Its own time is dropped.
  return { first, asking, showing: () => choose(7).then(() => choose(90)) };
}

export async function usage(tools: Tools): Promise<Row[]> {
  const both: Pair<Awaited<ReturnType<typeof openReport>>> = [
    await openReport(tools, 1),
    await openReport(tools, 90),
  ];
  const sizes = "90 busy days against one";
  return [
    ratioRow(`Showing the usage report, ${sizes}`, await interleaved(9, both, (one) => one.showing()), 3),
    ratioRow(`The server's answer for it, ${sizes}`, await interleaved(51, both, (one) => one.asking()), 3),
    { what: "Its first answer over 90 busy days (345,600 events)", value: both[1].first, unit: "ms" },
  ];
}
