import { reminderCodeForMinutes, toggleCode } from "common/reminder-codes";
import type { TodoTag } from "common/tasks";
import { splitHashtags } from "common/typed-tasks/readTypedTask";
import { expect, test } from "vitest";
import { sampleList, sampleTodo } from "../testing";
import { listChoices, listLabel } from "./lists";
import { makePendingTodo } from "./pending-todo";
import { orderTagsAsTree, todoHasTag } from "./tags";

test("tags stand below their parents, siblings by order and then by name", () => {
  const tags = ["/x", "a/b/c", "家/厨房", "a", "x/y", "家", "a/b", "安"].map(
    (name, id): TodoTag => ({ id, name, color: "", count: 0, sort_order: name === "a" ? -1 : 0 }),
  );
  const names = orderTagsAsTree([...tags, { ...tags[3], id: 99 } as TodoTag]).map(({ name }) => name);
  expect(names).toEqual(["a", "a/b", "a/b/c", "/x", "安", "家", "家/厨房", "x/y"]);
});

test("a task has the tags above its own", () => {
  const todo = sampleTodo({ tags: "手动, 工作/周报" });
  expect(["工作", "工作/周报", "工", "周报"].map((tag) => todoHasTag(todo, tag))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test("hashtags leave the typed line", () => {
  expect(splitHashtags("#工作/周报  交报告 #急 明天#工作/周报 C#")).toEqual({
    title: "交报告 明天 C#",
    tags: ["工作/周报", "急"],
  });
});

test("pickers offer one inbox under its proper name", () => {
  const lists = ["收件箱", "工作", "收集箱"].map((name, index) => sampleList({ id: index + 1, name }));
  const offered = (current?: number) => listChoices(lists, current).map(({ id, name }) => `${id} ${name}`);
  expect(offered()).toEqual(["2 工作", "3 收集箱"]);
  expect(offered(1)).toEqual(["1 收集箱", "2 工作"]);
  expect([1, 2, 77, null].map((id) => listLabel(lists, id))).toEqual(["收集箱", "工作", "收集箱", "收集箱"]);
});

test("reminder codes", () => {
  expect([0.4, 5, 10, 1440, 99999, Number.NaN].map(reminderCodeForMinutes)).toEqual([
    null,
    "5m",
    "custom:10",
    "1d",
    "custom:10080",
    null,
  ]);
  expect(toggleCode("5m,,5m, 1h", "1d")).toBe("5m,1h,1d");
  expect(toggleCode("5m,1h", "5m")).toBe("1h");
});

test("a placeholder keeps a place on the equator and empties what is only falsy", () => {
  const data = { title: "", list_id: 0, location_lat: 0, abandoned: true, due_time: "" };
  expect(makePendingTodo(-5, data, "2025-03-05T02:00:00.000Z")).toMatchObject({
    id: -5,
    title: "未命名任务",
    priority: "medium",
    list_id: null,
    location_lat: 0,
    location_lng: null,
    due_time: null,
    abandoned: true,
    pending_sync: true,
  });
});
