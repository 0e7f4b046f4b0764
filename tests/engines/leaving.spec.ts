import type { Todo } from "common/tasks";
import { appears, caret, expect, go, inEveryEngine, test, write } from "./test";

const EDITOR = "#cloud-note-rich-editor";

const WAYS = {
  Back: () => history.back(),
  "another address": () => {
    location.hash = "/calendar";
  },
  "another module": () => document.querySelector<HTMLElement>('a[href="#/calendar"]')?.click(),
};

inEveryEngine(() => {
  for (const [what, answer] of Object.entries({
    "asks for": { delay: 20_000 },
    "hears the answer about": { bodyDelay: 20_000 },
  }))
    test(`leaving a page that still ${what} its session does not end that`, async ({ hands, backend }) => {
      await backend.lever("answers", [
        { path: "/api/auth/me", ...answer },
        { path: "/api/version", delay: 2000 },
      ]);
      await hands.open(`${backend.origin}/#/habits`);
      await appears(hands, "main h1");
      await hands.run(() => {
        setTimeout(() => location.assign("/api/version"), 300);
      });
      await expect.poll(() => hands.run(() => location.pathname).catch(() => "")).toBe("/api/version");
      expect(await hands.run(() => localStorage.getItem("token"))).not.toBeNull();
      await backend.lever("answers", []);
    });

  test("a word that is being composed is not lost with its page", async ({ hands, backend, account }) => {
    const { id } = await backend.call<Todo>(account, "/todos", { title: "例", description: "甲" });
    await hands.open(`${backend.origin}/#/todos?todo=${id}`);
    await appears(hands, `${EDITOR} p`);
    await caret(hands, EDITOR, "p");
    await hands.run(() => {
      document.activeElement?.dispatchEvent(new CompositionEvent("compositionstart", { bubbles: true }));
      const text = getSelection()?.anchorNode;
      if (text instanceof Text) text.appendData("我们");
    });
    await hands.open(`${backend.origin}/?again#/todos`);
    const stored = async () => (await backend.call<Todo>(account, `/todos/${id}`)).description;
    await expect.poll(stored).toBe("甲我们");
  });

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
