import type { MailDraft } from "common/webmail";
import { LINE_START } from "../support/keys";
import { connectMailbox } from "../support/webmail";
import type { Hands } from "./hands";
import { appears, type Copied, click, copy, expect, inEveryEngine, test, write } from "./test";

const COMPOSER = "[data-composer]";
const BODY = `${COMPOSER} .composer-text`;

type Row = [keys: string[], stored: string, copied?: Copied];

/** What is typed into a new mail, and the HTML of its draft without attributes. */
const ROWS: Row[] = [
  [["=你好，**好的** 谢谢", "Enter", "=再见"], "<p>你好，**好的** 谢谢</p><p>再见</p>"],
  [
    ["=- 甲", "Enter", "Tab", "=乙", "Enter", "Shift+Tab", "=丙", "Enter", "Enter", "=完"],
    "<ul><li><p>甲</p><ul><li><p>乙</p></li></ul></li><li><p>丙</p></li></ul><p>完</p><p><br></p>",
  ],
  [["=1. 甲", "Enter", "=乙", LINE_START, "Backspace"], "<ol><li><p>甲</p></li></ol><p>乙</p><p><br></p>"],
  // A quick Enter after a word belongs to the writer, not to the input method.
  [["=甲", "enterAfterWord", "=乙"], "<p>甲</p><p>乙</p>"],
  // The next word comes where the one stood that was given up.
  [
    ["=[ ] 甲", "Enter", "giveUpWord", "=乙"],
    "<ul><li><p><span>☐ </span>甲</p></li><li><p><span>☐ </span>乙</p></li></ul><p><br></p>",
  ],
  [
    ["=甲乙丙", "Shift+ArrowLeft", "ControlOrMeta+b", "ArrowRight", "=丁"],
    "<p>甲乙<strong>丙丁</strong></p>",
  ],
  [["=甲乙", "Enter", "=丙丁", "Shift+ArrowUp", "=x"], "<p>甲乙x</p>"],
  [["=见 https://a.cn 好", "Shift+Enter", "=乙"], "<p>见 <a>https://a.cn</a> 好<br>乙</p>"],
  [["=甲", "ControlOrMeta+v", "=x"], "<p>甲一</p><p>二x</p>", { text: "一\n二" }],
  [
    ["ControlOrMeta+v"],
    "<p>请 <strong>周五前</strong> 回复</p><p>尾号 **88 和 **99 的卡</p>",
    { text: "请 **周五前** 回复\n尾号 **88 和 **99 的卡" },
  ],
  [
    ["=甲", "ControlOrMeta+v", "=x"],
    "<p>甲一</p><ul><li><p><strong>二x</strong></p></li></ul><p><br></p>",
    { html: "<p>一</p><ul><li><b>二</b></li></ul>", text: "一\n二" },
  ],
  // As a code editor copies an empty line, a page the end of one, and a mail two of them in one box.
  [
    ["ControlOrMeta+v"],
    "<p>一</p><p><br></p><p>二</p><p>三</p><p><br><br></p><p>四</p>",
    {
      html: "<div><div>一</div><br><div>二<br><div>三<br></div></div></div><div><br><br></div><div>四</div>",
      text: "一\n\n二\n三\n\n\n四",
    },
  ],
  [
    ["=甲乙丙", "ArrowLeft", "Shift+ArrowLeft", "ControlOrMeta+x", "ArrowRight", "ControlOrMeta+v"],
    "<p>甲丙乙</p>",
  ],
  [["=> 甲", "Enter", "Enter", "=乙"], "<blockquote><p>甲</p></blockquote><p>乙</p><p><br></p>"],
];

/** Calls a procedure of the mail client from its page. */
const call = <Answer>(hands: Hands, procedure: string, input: object) =>
  hands.run(
    async ([procedure, json]) => {
      const headers = { "Content-Type": "application/json" };
      const body = JSON.stringify({ json });
      const answer = await fetch(`/ferrow/api/trpc/${procedure}`, { method: "POST", headers, body });
      return (await answer.json()).result.data.json as Answer;
    },
    [procedure, input] as const,
  );

inEveryEngine(() => {
  test("writing mails", async ({ hands, backend, account }) => {
    await connectMailbox(backend, account, "writer");
    const entrance = await hands.run(async (token) => {
      const headers = { Authorization: `Bearer ${token}` };
      const answer = await fetch("/api/mail/webmail/launch", { method: "POST", headers });
      return (await answer.json()).url as string;
    }, account.token);
    await hands.open(backend.origin + entrance);

    for (const [index, [keys, , copied]] of ROWS.entries()) {
      await appears(hands, '[aria-label="写邮件"]:enabled');
      if (copied) await copy(hands, copied);
      await write(hands, ["@写邮件"]);
      await appears(hands, BODY);
      await write(hands, ["=ann@a.cn bob@a.cn", "Enter", "=cy@a.cn", "Tab", "=x", "Backspace", "Backspace"]);
      await hands.run((label) => {
        const labels = [...document.querySelectorAll("label")];
        labels.find(({ textContent }) => textContent === label)?.control?.focus();
      }, "Subject:");
      await write(hands, [`=例 ${index}`]);
      // After the list of senders was pressed, Tab leads to the text. Closing the mail saves the draft.
      await click(hands, `${COMPOSER} select`);
      await write(hands, ["Enter", "Tab", ...keys, "Escape"]);
      const isClosed = () => hands.run((composer) => !document.querySelector(composer), COMPOSER);
      await expect.poll(isClosed, { timeout: 60_000 }).toBe(true);
    }

    const { threads } = await call<{ threads: { id: string }[] }>(hands, "mail.listThreads", {
      folder: "draft",
    });
    const drafts = await Promise.all(threads.map(({ id }) => call<MailDraft>(hands, "drafts.get", { id })));
    for (const [index, [keys, stored]] of ROWS.entries()) {
      const { to, content = "" } = drafts.find(({ subject }) => subject === `例 ${index}`) ?? {};
      expect.soft(to).toEqual(["ann@a.cn", "bob@a.cn"]);
      expect.soft(content.replace(/<(\w+) [^>]*>/g, "<$1>"), keys.join(" ")).toBe(stored);
    }
  });
});
