import type { Todo } from "common/tasks";
import type { Backend } from "../support/backend";
import type { Hands } from "./hands";
import { appears, click, clickButton, expect, go, inEveryEngine, test, write } from "./test";

const FORMS = [
  ["/habits", "新建习惯"],
  ["/anniversaries", "新建纪念日"],
] as const;

async function openTaskOptions(hands: Hands, { origin }: Backend) {
  await hands.open(`${origin}/#/todos?view=all`);
  await appears(hands, "[aria-label=任务名称]");
  await click(hands, "[aria-label=任务名称]");
  await hands.type("买菜");
  await click(hands, "[aria-label=更多任务选项]");
}

inEveryEngine(() => {
  test("a form keeps its height when the first letter is typed", async ({ hands, backend }) => {
    await hands.open(`${backend.origin}/#/habits`);
    const height = () => hands.run(() => document.querySelector<HTMLElement>("[role=dialog]")?.offsetHeight);
    for (const [address, opener] of FORMS) {
      await go(hands, address);
      await clickButton(hands, opener);
      await appears(hands, "[role=dialog] input:focus");
      const before = await height();
      await hands.type("x");
      await appears(hands, "[role=dialog] button:enabled[type=submit]");
      expect(await height(), opener).toBe(before);
      await hands.run(() => {
        window.confirm = () => true;
      });
      await hands.press("Escape");
    }
  });

  test("a date that was set by a button can be emptied by keys", async ({ hands, backend, account }) => {
    await openTaskOptions(hands, backend);
    await clickButton(hands, "7天后");
    await hands.run(() => document.querySelector<HTMLElement>("[type=date]")?.focus());
    await write(hands, ["Backspace", "ArrowRight", "Backspace", "ArrowRight", "Backspace", "Enter"]);
    const added = () => backend.call<Todo[]>(account, "/todos");
    await expect.poll(added).toMatchObject([{ title: "买菜", due_date: null }]);
  });
});

test.describe("firefox", () => {
  test.use({ engine: "firefox" });
  test("a date's calendar opens by a press on its sign or its text", async ({ hands, backend }) => {
    await openTaskOptions(hands, backend);
    await appears(hands, "[type=date]");
    const { left, right, top, bottom } = await hands.run(
      () => document.querySelector("[type=date]")?.getBoundingClientRect().toJSON() as DOMRect,
    );
    for (const x of [right - 22, left + 20]) {
      await hands.click(Math.round(x), Math.round((top + bottom) / 2));
      await appears(hands, "[type=date]:open");
      await hands.run(() => document.querySelector<HTMLElement>("[type=date]")?.blur());
      await appears(hands, "[type=date]:not(:open)");
    }
  });
});
