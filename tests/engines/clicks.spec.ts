import { clickButton, expect, go, inEveryEngine, test } from "./test";

/** Longer than every browser remembers a click. */
const SLOW_MS = 6000;
const FIELD = "field-to-paste-into";

inEveryEngine(() => {
  test("a click may still copy and open a window when the answer comes late", async ({ hands, backend }) => {
    await backend.lever("answers", [
      { path: "/api/mail/accounts*", delay: SLOW_MS },
      { path: "/api/feishu/cli/setup/start", delay: SLOW_MS },
    ]);
    await hands.open(`${backend.origin}/#/agent?section=connectors`);
    await clickButton(hands, "复制诊断");
    const told = () => hands.run(() => document.body.textContent);
    await expect.poll(told).toContain("摘要已复制");
    await hands.run((id) => {
      const field = document.createElement("textarea");
      field.id = id;
      document.body.append(field);
      field.focus();
    }, FIELD);
    await hands.press("ControlOrMeta+v");
    const pasted = () =>
      hands.run((id) => document.querySelector<HTMLTextAreaElement>(`#${id}`)?.value, FIELD);
    await expect.poll(pasted).toContain('"services"');

    await hands.run(() => {
      const { open } = window;
      window.open = (...place) => {
        const opened = open(...place);
        Object.assign(window, { opened });
        return opened;
      };
    });
    await go(hands, "/agent?section=connectors&service=feishu");
    await clickButton(hands, "创建我的飞书 CLI 应用");
    const address = () => hands.run(() => (window as { opened?: Window }).opened?.location.href);
    await expect.poll(address).toMatch(/^http/);
    await backend.lever("answers", []);
  });
});
