/*
 * Times a check-in on a habit with 3,650 days of records against one with none. Each account keeps
 * one page, and each run takes its own check-in back, so the records don't pile up and the next
 * run finds the same start.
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
  type Tools,
} from "./tools";

const BUTTONS = [
  '[aria-label="阅读：记一次"][aria-disabled="false"]',
  '[aria-label="阅读：撤回完成"][aria-disabled="false"]',
] as const;

async function openHabit(tools: Tools, days: number) {
  const account = await register(tools.backend);
  await tools.backend.lever("habit", { user: account.user.id, name: "阅读", days });
  const page = await openPage(tools, account);
  await openToPaint(page, "/#/habits", BUTTONS[0]);
  return page;
}

export async function habits(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([openHabit(tools, 0), openHabit(tools, 3650)]);
  const times = await interleaved(15, both, async (page) => {
    const time = await inputToPaint(page, await aimAt(page.locator(BUTTONS[0])), BUTTONS[1]);
    await page.locator(BUTTONS[1]).click();
    // The next run clicks this button, so it has to be enabled again.
    await page.locator(BUTTONS[0]).waitFor();
    return time;
  });
  return [ratioRow("Checking in a habit with ten years of records against a new one", times, 1.3)];
}
