import { appears, clickButton, expect, go, inEveryEngine, test } from "./test";

const FORMS = [
  ["/habits", "新建习惯"],
  ["/anniversaries", "新建纪念日"],
] as const;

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
});
