import { expect, test } from "vitest";
import { sampleList } from "../testing";
import { newTask, type QuickAddContext, type QuickAddDefaults } from "./new-task";
import { typedLines } from "./typed-lines";

const WEDNESDAY = new Date(2025, 2, 5, 10, 20);
const LISTS = [sampleList({ id: 1, name: "收集箱" }), sampleList({ id: 2 }), sampleList({ id: 3 })];

const read = (
  line: string,
  context: Partial<QuickAddContext> = {},
  defaults: Partial<QuickAddDefaults> = {},
) =>
  newTask(
    line,
    {
      smartView: "all",
      selectedListId: null,
      lists: LISTS,
      quickAddListId: null,
      quickAddImportance: "low",
      quickAddUrgency: "low",
      quickAddDate: "",
      quickAddDateSet: false,
      quickAddTags: [],
      ...context,
    },
    { dateToday: true, reminder: "", ...defaults },
    WEDNESDAY,
  );

test("a line and the options make one task", () => {
  const options: Partial<QuickAddContext> = {
    quickAddTags: ["家", "手动"],
    quickAddImportance: "high",
    quickAddListId: 2,
  };
  expect(read("每周五 8点 交周报 #工作 #家", options, { reminder: "15m" })).toEqual({
    title: "交周报",
    priority: "medium",
    importance: "high",
    urgency: "low",
    due_date: "2025-03-07",
    due_time: "08:00",
    repeat_rule: "weekly",
    list_id: 2,
    tags: "手动,家,工作",
    reminder: "15m",
    abandoned: false,
  });
  expect(read("#工作").title).toBe("");
});

const CHOSEN = { quickAddDate: "2025-10-20", quickAddDateSet: true };
const NO_DATE = { quickAddDate: "", quickAddDateSet: true };

test.each<[string, string | null, Partial<QuickAddContext>, Partial<QuickAddDefaults>?]>([
  ["买菜", "2025-03-05", {}],
  ["买菜", null, {}, { dateToday: false }],
  ["买菜", "2025-03-05", { smartView: "today" }, { dateToday: false }],
  ["买菜", "2025-03-06", { smartView: "tomorrow" }],
  ["买菜", "2025-03-05", { smartView: "tomorrow", selectedListId: 2 }],
  ["买菜", "2025-10-20", { smartView: "tomorrow", ...CHOSEN }],
  ["买菜", null, NO_DATE],
  ["后天 买菜", "2025-03-07", CHOSEN],
  // A time needs some day, which gives way to every day that was meant.
  ["9点 交稿", "2025-03-05", {}, { dateToday: false }],
  ["9点 交稿", "2025-10-20", CHOSEN],
  ["9点 交稿", "2025-03-06", { smartView: "tomorrow" }],
  ["9点 交稿", "2025-03-05", NO_DATE],
])("%s is due %s with %o", (line, due, context, defaults) => {
  expect(read(line, context, defaults).due_date).toBe(due);
});

test("the open list goes before the chosen one, and that before the inbox", () => {
  expect(read("买菜").list_id).toBe(1);
  expect(read("买菜", { quickAddListId: 2 }).list_id).toBe(2);
  expect(read("买菜", { quickAddListId: 2, selectedListId: 3 }).list_id).toBe(3);
  expect(read("买菜", { lists: [] }).list_id).toBeNull();
  expect(read("买菜", { smartView: "abandoned" }).abandoned).toBe(true);
});

test.each([
  ["- 买牛奶\n- [ ] 取快递\r\n\n  • 交电费", ["买牛奶", "取快递", "交电费"]],
  ["1. 订票\n2、收拾行李\n（3）3点出发\n10.5 公里长跑", ["订票", "收拾行李", "3点出发", "10.5 公里长跑"]],
  ["☐ 浇花\n①喂猫\n-5度保存样品\n2026年计划", ["浇花", "喂猫", "-5度保存样品", "2026年计划"]],
  [
    "1. **确认预算**\n**2. 预订场地**：联系酒店\n* 苹果*2，梨*3\n- ~~买花~~ *可选*",
    ["确认预算", "预订场地：联系酒店", "苹果*2，梨*3", "~~买花~~ *可选*"],
  ],
  ["- 只有一行", ["- 只有一行"]],
  [" \n ", []],
])("%j holds the tasks %j", (text, tasks) => {
  expect(typedLines(text)).toEqual(tasks);
});
