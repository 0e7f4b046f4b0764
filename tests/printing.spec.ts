/*
 * These tests check that print holds the whole of a document or list and leaves out the page
 * around it. Each one stores its data through the backend, opens the page and searches the result
 * of printedText for the stored text. The tables DOCUMENTS and LISTS feed the two loops, while a
 * single habit has a test of its own. Both loops then return to the page, to see that printing has
 * left the caret, the drawn lines and the scroll position as they were.
 */
import type { Page } from "@playwright/test";
import type { CloudNote } from "common/cloud-notes";
import type { Todo } from "common/tasks";
import type { Account, Backend } from "./support/backend";
import { edit, write } from "./support/notes";
import { printedText } from "./support/printedText";
import { task } from "./support/task-page";
import { expect, test } from "./support/test";

// In Latin letters, which a PDF gives back as they were written.
const LINES = Array.from({ length: 120 }, (_, index) => `line ${index}.`);
const TEXT = LINES.join("\n\n");

type Open = (page: Page, backend: Backend, account: Account) => Promise<void>;

const DOCUMENTS: [string, Open][] = [
  [
    "a cloud note",
    async (page, backend, account) => {
      const { id } = await backend.call<CloudNote>(account, "/cloud-notes", { title: "long", content: TEXT });
      await page.goto(`/#/cloud-notes?note=${id}`);
      await page.locator("#cloud-note-rich-editor").getByText("line 119.").click();
    },
  ],
  [
    "a quick note",
    async (page, backend, account) => {
      await write(backend, account, TEXT);
      await page.goto("/#/notes");
      // Editing starts at the first line, so the caret has to be sent to the end of the text.
      await (await edit(page, "line 0.")).press("ControlOrMeta+End");
    },
  ],
  [
    "a task",
    async (page, backend, account) => {
      await backend.call<Todo>(account, "/todos", { title: "long", description: TEXT });
      await page.goto("/#/todos?view=all");
      await task(page, "long").click();
      await page.getByRole("textbox", { name: "任务描述" }).getByText("line 119.").click();
    },
  ],
];

for (const [name, open] of DOCUMENTS) {
  test(`${name} is printed to its end, without the page around it, and can be written on`, async ({
    page,
    backend,
    account,
  }) => {
    // Set before the page opens, so that the colour of the print at the end has a dark theme to
    // overrule.
    await backend.call(account, "/settings", { themeMode: "dark" }, "PUT");
    await open(page, backend, account);
    await expect(page.locator("html")).toHaveClass(/dark/);
    const text = await printedText(page);
    // Comparing the missing lines with an empty list makes a failure name them.
    expect(LINES.filter((line) => !text.includes(line))).toEqual([]);
    // The name of the account, in the sidebar.
    expect(text).not.toContain("@u");

    // This goes to whatever has the focus, so it also shows that printing took neither focus nor
    // caret away.
    await page.keyboard.insertText(" go on");
    await expect(page.getByText("line 119. go on")).toBeVisible();
    // White letters on white paper would be there and not be seen.
    await page.emulateMedia({ media: "print" });
    await expect(page.getByText("line 119. go on")).toHaveCSS("color", "rgb(28, 29, 36)");
  });
}

// Whatever the month, each event is in it.
const eventOf = (title: string) => ({ title, start_time: "2020-01-15T09:00", repeat_rule: "monthly" });

/**
 * The last two numbers are how many records are stored and how many the screen draws at first. Of
 * 150 tasks 120 are drawn, so the other 30 can only be found if printing draws them too. Without
 * the last number all are drawn.
 */
const LISTS: [string, string, string, (title: string) => object, count: number, drawn?: number][] = [
  ["tasks", "/todos?view=all", "/todos", (title) => ({ title }), 150, 120],
  ["events", "/calendar", "/calendar-events", eventOf, 50],
  ["anniversaries", "/anniversaries", "/anniversaries", (title) => ({ title, date: "1990-05-01" }), 50],
  ["habits", "/habits", "/habits", (name) => ({ name }), 45, 30],
];

for (const [name, address, path, recordOf, count, drawn = count] of LISTS) {
  test(`a list of ${name} is printed to its last one, and is on the screen as before`, async ({
    page,
    backend,
    account,
  }) => {
    await backend.call(account, "/settings", { calendarDefaultView: "list" }, "PUT");
    const titles = Array.from({ length: count }, (_, index) => `line ${index}.`);
    for (const title of titles) await backend.call(account, path, recordOf(title));
    await page.goto(`/#${address}`);
    const lines = page.getByText(/^line \d+\.$/);
    await expect(lines).toHaveCount(drawn);
    // A third of the way down, counted from zero: 40 for 120 lines, 17 for 50. At the very top a
    // lost scroll position would not show.
    const place = lines.nth(Math.ceil(drawn / 3));
    await place.scrollIntoViewIfNeeded();
    const text = await printedText(page);
    expect(titles.filter((title) => !text.includes(title))).toEqual([]);
    expect(text).not.toContain("@u");
    // Lines drawn just for the paper must be gone again.
    await expect(lines).toHaveCount(drawn);
    await expect(place).toBeInViewport();
    // Safari's paper lacks what is skipped off screen.
    await page.emulateMedia({ media: "print" });
    // With this option checkVisibility is false for an element that content-visibility: auto
    // skips, so the last line, far below the screen, has to be really rendered for print.
    expect(await lines.last().evaluate((line) => line.checkVisibility({ contentVisibilityAuto: true }))).toBe(
      true,
    );
  });
}

test("a habit that is open over its list is printed", async ({ page, backend, account }) => {
  await backend.call(account, "/habits", { name: "晨跑", description: "around the lake" });
  await page.goto("/#/habits");
  await page.getByRole("button", { name: "查看 晨跑 的记录" }).click();
  await expect(page.getByText("around the lake")).toBeVisible();
  expect(await printedText(page)).toContain("around the lake");
});
