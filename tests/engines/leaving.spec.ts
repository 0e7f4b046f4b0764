import { appears, expect, go, inEveryEngine, test, write } from "./test";

const WAYS = {
  Back: () => history.back(),
  "another address": () => {
    location.hash = "/calendar";
  },
  "another module": () => document.querySelector<HTMLElement>('a[href="#/calendar"]')?.click(),
};

inEveryEngine(() => {
  test("a half-typed name is not lost unasked", async ({ hands, backend }) => {
    await hands.open(`${backend.origin}/#/habits`);
    await appears(hands, "main h1");
    await go(hands, "/todos?view=all");
    await appears(hands, "[aria-label=新建清单]");
    await write(hands, ["@新建清单"]);
    await appears(hands, "[aria-label=清单名称]");
    await write(hands, ["=旅行"]);
    await hands.run(() => {
      document.title = "0";
      window.confirm = () => {
        document.title = `${Number(document.title) + 1}`;
        return false;
      };
    });
    const state = () =>
      hands.run(() => {
        const field = document.querySelector<HTMLInputElement>("[aria-label=清单名称]");
        return [document.title, location.hash, field?.value];
      });
    for (const [index, [way, leave]] of Object.entries(WAYS).entries()) {
      await hands.run(leave);
      await expect.poll(state, way).toEqual([`${index + 1}`, "#/todos?view=all", "旅行"]);
    }
    await hands.run(() => {
      window.confirm = () => true;
    });
    await hands.run(WAYS["another module"]);
    await appears(hands, "[aria-label=添加日程]");
  });
});
