import type { Locator, Page } from "@playwright/test";

/** The row or card of a task. */
export const task = (page: Page, title: string) => page.locator("[data-task-id]").filter({ hasText: title });

export const sidebar = (page: Page) => page.getByRole("complementary", { name: "待办导航" });

/** The row of a place in the sidebar by its name, which a count may follow. */
export const place = (page: Page, name: string) =>
  sidebar(page).getByRole("button", { name: new RegExp(`^${name}( \\d+)?$`) });

export const openTitle = (page: Page) => page.getByRole("textbox", { name: "任务标题" });

/** What the task page has stored for its next start, once it is changed so. */
export const storedTasks = (page: Page, change: object = {}) =>
  page.evaluate(async (fields): Promise<{ todoTags?: { name: string }[] } | undefined> => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => request.addEventListener("success", () => resolve(request.result)));
    const database = await done(indexedDB.open("kelvadore-client-cache"));
    const snapshots = database
      .transaction("todo-page-snapshots", "readwrite")
      .objectStore("todo-page-snapshots");
    // What has changed since the snapshot stands beside it, with a few of the tasks.
    const [snapshot, since] = await done(snapshots.getAll());
    if (!snapshot) return undefined;
    const { userId, todos } = snapshot;
    const changed = { ...snapshot, ...since, userId, todos, ...fields };
    snapshots.clear();
    await done(snapshots.put(changed));
    return changed;
  }, change);

/** The day that lies so many after today on the browser's clock. */
export const day = (offset: number) =>
  new Intl.DateTimeFormat("sv-SE", { timeZone: "Asia/Shanghai" }).format(Date.now() + offset * 86_400_000);

/** Moves what is being dragged to a height within an element, given as a share of it. */
export async function moveOver(page: Page, to: Locator, height = 0.5) {
  const box = await to.boundingBox();
  if (!box) throw new Error("The target is not on the page");
  // The browser begins a drag with the first move and tells targets of it with the next ones.
  for (const shift of [8, 4, 0])
    await page.mouse.move(box.x + box.width / 3 + shift, box.y + box.height * height);
}

/** Takes hold of something and carries it over something else, without letting go. */
export async function carry(page: Page, from: Locator, to: Locator, height?: number) {
  await from.hover();
  await page.mouse.down();
  await moveOver(page, to, height);
}

export async function drag(page: Page, from: Locator, to: Locator, height?: number) {
  await carry(page, from, to, height);
  await page.mouse.up();
}
