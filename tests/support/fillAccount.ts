/*
 * Fills one account with sample records, in turn and each awaited. Single records go through
 * `backend.call` under the account itself, batches through `backend.lever` under its user id. The
 * ids gathered on the way, together with those of records added while the result is built, come
 * back under short names.
 */
import type { Account, Backend } from "./backend";
import { connectMailbox } from "./webmail";

const DAY_MS = 86_400_000;
const ARTICLE =
  "## 做法\n\n- 先看**事实**，再看原因\n- 每次只改一处\n\n> 写下来的才算数。\n\n| 周次 | 结论 |\n| --- | --- |\n| 第一周 | 如期 |\n\n- [ ] 约下一次复盘";

/** A little of everything in every module. Gives the ids that addresses name. */
export async function fillAccount(backend: Backend, account: Account, now: Date) {
  const user = account.user.id;
  const add = async (path: string, body: unknown) =>
    (await backend.call<{ id: number }>(account, path, body)).id;
  // Counts whole days of 24 hours from `now`, so -2 and 2 give a window of four days around it.
  const inDays = (days: number) => new Date(now.getTime() + days * DAY_MS);

  const { lists } = await backend.lever<{ lists: number[] }>("tasks", { user, lists: 3, tasks: 8 });
  await backend.lever("notes", { user, notes: 4 });
  await backend.lever("events", { user, events: 4, from: inDays(-2), until: inDays(2) });
  await backend.lever("usage", { user, days: 7 });
  await backend.lever("weread", { user });
  await connectMailbox(backend, account);
  await backend.lever("mail/settle", { user });
  await add("/anniversaries", { title: "外婆生日", date: "1946-02-09" });
  await add("/reading/year-records", { year: 2024, title: "山间的邮差" });

  const knowledge = await backend.lever<{ base: number; pages: number[]; cards: number[] }>("knowledge", {
    user,
    sources: 2,
    cards: 2,
    pages: 2,
  });
  // Called without `add`, which reads an `id` at the top of the answer; here it sits inside
  // `source`.
  const { source } = await backend.call<{ source: { id: number } }>(
    account,
    "/knowledge-preparation/sources",
    {
      title: "复盘的方法",
      content: `${ARTICLE}\n\n`.repeat(5),
    },
  );
  await add(`/knowledge-bases/${knowledge.base}/directories`, { path: "产品/体验" });
  // Read after the mailbox is connected. With an empty list `mail` is undefined, and so is the id
  // returned for it.
  const [mail] = await backend.call<{ id: number }[]>(account, "/mail/emails");
  const { threads } = await backend.lever<{ threads: { id: number }[] }>("mail/threads", { user });
  await add("/todos", { title: "取消旧的订阅" });
  const quickNote = await add("/notes", {
    content: "值得再读：[间隔重复](https://example.com/spacing) #读书",
  });
  const thread = await add("/agent-workspace/threads", {});
  // The input names the to-do added above by its title, so that one has to exist first.
  await add(`/agent-workspace/threads/${thread}/runs`, { input: "删除待办 取消旧的订阅" });
  return {
    list: lists[0],
    todo: await add("/todos", { title: "准备周会", description: "回顾上周进展" }),
    habit: await add("/habits", { name: "晨跑" }),
    quickNote,
    note: await add("/cloud-notes", { title: "每周复盘", content: ARTICLE }),
    project: await add("/agent-workspace/projects", { name: "搬家" }),
    thread,
    mail: mail?.id,
    mailThread: threads[0]?.id,
    base: knowledge.base,
    article: knowledge.pages[0],
    written: await add(`/knowledge-bases/${knowledge.base}/pages`, { title: "每周复盘", content: ARTICLE }),
    card: knowledge.cards[0],
    source: source.id,
  };
}
