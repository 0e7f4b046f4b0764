import type { Todo } from "common/tasks";
import { afterAll, expect, test } from "vitest";
import { startBackend } from "../testing";
import { CLOUD_NOTE } from "./records";

const server = startBackend();
afterAll(server.close);
let accounts = 0;
/**
 * Long enough that a changed line no longer counts as still being typed.
 */
const HOUR = 3_600_000;

async function openNote() {
  const me = server.enter(`writer${accounts++}`);
  const { id } = (await me("POST /cloud-notes", {})).body;
  // Sorted by id, so expected titles stand in the order in which the tasks were made, not in that
  // of the lines.
  const tasks = async (): Promise<Todo[]> =>
    (await me("GET /todos")).body.sort((a: Todo, b: Todo) => a.id - b.id);
  return {
    me,
    id,
    tasks,
    titles: async () => (await tasks()).map(({ title, completed }) => (completed ? `✓${title}` : title)),
    /** A number is a pause. */
    async type(...saves: (string | number)[]) {
      // A string is the whole text of one save. The status is checked so that a refused save
      // cannot pass for one that made no task.
      for (const content of saves) {
        if (typeof content === "number") server.passTime(content);
        else expect((await me(`PUT /cloud-notes/${id}`, { content })).status).toBe(200);
      }
    },
  };
}

// Shortly after typing, a changed line keeps its task and the title follows, so 卖 can be emptied
// and become 买菜. After an hour the wording decides: 写本周周报 is close enough to 写周报 to rename its
// task, while 订机票 gets a new one and the old task stays.
test.each<[string, (string | number)[], string[]]>([
  [
    "typed with an input method",
    ["- [ ] ", "- [ ] mai", "- [ ] 买", "- [ ] 买niu", "- [ ] 买牛奶"],
    ["买牛奶"],
  ],
  ["emptied and typed again", ["- [ ] 卖", "- [ ] ", "- [ ] 买菜"], ["买菜"]],
  ["typed above another", ["- [ ] 乙", "- [ ] j\n- [ ] 乙", "- [ ] 甲\n- [ ] 乙"], ["乙", "甲"]],
  [
    "passing through another's title",
    ["- [ ] 买", "- [ ] 买\n- [ ] 买", "- [ ] 买\n- [ ] 买菜"],
    ["买", "买菜"],
  ],
  ["reworded later", ["- [ ] 写周报", HOUR, "- [ ] 写本周周报"], ["写本周周报"]],
  ["replaced later by another", ["- [ ] 写周报", HOUR, "- [ ] 订机票"], ["写周报", "订机票"]],
  ["moved, cut and pasted", ["- [ ] 甲\n- [ ] 乙", "- [ ] 乙\n- [ ] 甲", "", "- [ ] 甲"], ["甲", "乙"]],
  ["ticked", ["- [ ] 甲\n  - [ ] 乙", "- [ ] 甲\n  - [x] 乙"], ["甲", "✓乙"]],
  ["ticked by mistake", ["- [ ] 甲", "- [x] 甲", "- [ ] 甲"], ["甲"]],
  [
    "in code, done already, with marks",
    ["```\n- [ ] 例\n```\n- [x] 旧\n- [ ] **读** [[note:3|书]]"],
    ["读 书"],
  ],
  [
    "with links and pictures",
    ["- [ ] 看[议程](https://a.cn/a_(b%29)\n- [ ] ![图](/uploads/a.png)\n- [ ] ![](/uploads/a.png)"],
    ["看议程", "图"],
  ],
  ["with hidden names", ["- [ ] **急**：找张**、李**"], ["急：找张**、李**"]],
  ["in code that shows a fence", ["````\n```\n- [ ] 例\n```\n````\n- [ ] 读书"], ["读书"]],
  [
    "in quotes and tables",
    ["> - [ ] 写信\n> ```\n> - [ ] 例\n- [ ] 寄信\n\n| 甲 | - [ ] 买[[note:3\\|书]]<br>- [ ] 买菜 |"],
    ["写信", "寄信", "买书", "买菜"],
  ],
  [
    "that moves into a quote and is reworded there",
    ["- [ ] 买菜\n- [ ] 写信", "> - [ ] 买菜\n\n- [ ] 写信", HOUR, "> - [ ] 买菜和水果\n\n- [ ] 写信"],
    ["买菜和水果", "写信"],
  ],
  ["in whose stead a table gets one", ["- [ ] 写信", "| - [ ] 订票 | 甲 |"], ["写信", "订票"]],
])("a task line %s", async (_, saves, expected) => {
  const { type, titles } = await openNote();
  await type(...saves);
  expect(await titles()).toEqual(expected);
});

test("a box whose task has a link's address in its title, as earlier versions left it, makes no second one", async () => {
  const { me, id, type, tasks, titles } = await openNote();
  // The address holds an opening bracket and an encoded closing one, which makes it hard to tell
  // where the link ends.
  const line = "看[议程](https://a.cn/北京_(区%29)";
  await type(`- [ ] ${line}`);
  const [task] = await tasks();
  // Gives the task the raw line as its title, and the record below names that same title as the
  // line's own. The task therefore does not look renamed by the user, and the next save may
  // shorten it to 看议程.
  await me(`PUT /todos/${task?.id}`, { title: line });
  const known = { text: line, done: false, typed_at: 0, task: { id: task?.id ?? 0, title: line } };
  // Goes past the routes, since a normal save would work out the task lines anew.
  server.backend.data.collection(CLOUD_NOTE).update(me.userId, id, { task_lines: [known] }, { quiet: true });
  await type(`前言\n- [ ] ${line}`);
  expect(await titles()).toEqual(["看议程"]);
});

test("what the user does to a line's task is not undone by later saves", async () => {
  const { me, id, type, tasks, titles } = await openNote();
  await type("- [ ] 删\n- [ ] 解\n- [ ] 改\n- [ ] 完");
  // Sorted by id, the tasks match the four lines from top to bottom.
  const [deleted, unlinked, renamed, completed] = await tasks();
  expect(deleted?.tags).toBe("云笔记");
  await me(`DELETE /todos/${deleted?.id}`);
  await me(`DELETE /cloud-notes/${id}/links/todo/${unlinked?.id}`);
  await me(`PUT /todos/${renamed?.id}`, { title: "自己的名字" });
  await me(`PUT /todos/${completed?.id}`, { completed: true });

  await type("前言\n- [ ] 删\n- [ ] 解\n- [ ] 改\n- [ ] 完", "- [ ] 删了\n- [x] 解了\n- [ ] 改了\n- [ ] 完");
  // The deleted task does not come back, the unlinked one is neither ticked nor renamed, the
  // user's own title stays, and the completed task stays done although its box is empty.
  expect(await titles()).toEqual(["解", "自己的名字", "✓完"]);
  // Of the four, just the renamed and the completed task are still linked.
  expect((await me(`GET /cloud-notes/${id}/links`)).body.todos).toHaveLength(2);
});

test("boxes that stood in quotes and tables before these made tasks make none until they are reworded", async () => {
  const { me, id, type, tasks, titles } = await openNote();
  await type("- [ ] 写周报\n- [ ] 买菜");
  const rows = ["| - [ ] 写周报 | 写信 |", "| - [ ] 订票 | 乙 |", "| - [ ] 写信 | 丙 |"];
  const table = rows.join("\n");
  const content = `- [ ] 写周报\n- [ ] 买菜\n\n${table}\n\n> - [ ] 打电话`;
  // Puts the table and the quote into the stored text without a save through the routes, so the
  // known task lines still hold just the two from the list.
  server.backend.data.collection(CLOUD_NOTE).update(me.userId, id, { content });
  const before = await tasks();
  // The edits move, tick, remove, restore and double the old boxes, but reword none of them.
  await type(
    HOUR,
    // The list loses a line whose words stand in the table, too.
    `- [ ] 买菜\n\n${table}\n\n> - [ ] 打电话`,
    `- [ ] 买菜\n\n${rows.toReversed().join("\n").replace("[ ] 写周报", "[x] 写周报")}`,
    // A deleted row comes back, whose words stand in another cell, too.
    `- [ ] 买菜\n\n${rows.slice(0, 2).join("\n")}`,
    `- [ ] 买菜\n\n${table}`,
    "- [ ] 买菜",
    // What was cut out comes back, and twice.
    `${table}\n\n- [ ] 买菜\n\n> - [ ] 打电话\n\n${table}`,
  );
  // Whole tasks are compared, so ticking the 写周报 box in the table must not complete the task of
  // the same name from the list.
  expect(await tasks()).toEqual(before);
  // Rewords one box, 订票 to 订机票, and exactly that one gets a task.
  await type(`- [ ] 买菜\n\n${table.replace("订票", "订机票")}`);
  expect(await titles()).toEqual(["写周报", "买菜", "订机票"]);
});

test("new tasks stand above the others, the last line's on top, and are linked to their note once", async () => {
  const { me, id, type, tasks } = await openNote();
  await me("POST /todos", { title: "旧" });
  // The second 甲 makes no task of its own. 丁 and 戊 are new in the second save, so they go above 丙
  // although 丁 stands higher in the text.
  await type("- [ ] 甲\n- [ ] 乙\n- [ ] 甲\n- [ ] 丙", "- [ ] 甲\n- [ ] 丁\n- [ ] 乙\n- [ ] 丙\n- [ ] 戊");
  const inOrder = (await tasks()).sort((a, b) => a.sort_order - b.sort_order);
  expect(inOrder.map(({ title }) => title)).toEqual(["戊", "丁", "丙", "乙", "甲", "旧"]);
  // Five tasks came from the note; 旧 was made elsewhere and has no link.
  expect((await me(`GET /cloud-notes/${id}/links`)).body.todos).toHaveLength(5);
});
