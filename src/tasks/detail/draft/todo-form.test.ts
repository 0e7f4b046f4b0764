/*
 * Runs task records through formOf and payloadOf and checks what a save would send. Each row gives
 * the record fields that differ from the sample task, the edits made in the form, and the part of
 * the payload that matters.
 */
import type { Todo } from "common/tasks";
import { expect, test } from "vitest";
import { sampleTodo } from "../../testing";
import { formOf, payloadOf, type TodoDetailForm } from "./todo-form";

/**
 * The single blank trims to nothing, so payloadOf fills in 指定位置, and the radius of 0 is falsy, so
 * formOf puts 200 in its place.
 */
const place = { location_trigger: "enter", location_name: " ", location_lat: 31.2, location_radius: 0 };

test.each<[string, Partial<Todo>, Partial<TodoDetailForm>, object]>([
  ["midnight counts as no time", { due_date: "2025-03-05", due_time: "00:00" }, {}, { due_time: null }],
  [
    "a task from Feishu keeps the outside description",
    { tags: "工作, 飞书", description: "外部", local_description: "自己的" },
    { description: "自己的补充" },
    { local_description: "自己的补充", description: undefined },
  ],
  [
    "a place without a name still reminds",
    place,
    {},
    { location_name: "指定位置", location_lat: 31.2, location_lng: null, location_radius: 200 },
  ],
  ["no place without a trigger", { ...place, location_trigger: null }, {}, { location_lat: null }],
  [
    "what belongs to a repeat goes with it",
    { repeat_rule: "weekly", repeat_limit: 5, repeat_end_date: "2025-06-01", repeat_from_completion: true },
    { repeat_rule: "" },
    {
      repeat_rule: null,
      repeat_limit: null,
      repeat_end_date: null,
      repeat_from_completion: false,
      repeat_scope: "single",
    },
  ],
  [
    "a first repeat has no series yet",
    {},
    { repeat_rule: "daily", repeat_limit: "" },
    { repeat_limit: null, repeat_scope: undefined },
  ],
  ["priority follows the two flags", {}, { importance: "high" }, { priority: "medium", urgency: "low" }],
])("saving a task: %s", (_, record, edit, expected) => {
  const todo = sampleTodo(record);
  // The scope is passed for every row, but payloadOf adds it only if the record already repeats; a
  // rule that exists in the edit alone leaves repeat_scope out.
  const payload = payloadOf({ ...formOf(todo), ...edit }, todo, "single");
  // Fields that are left out count as undefined.
  const fields = Object.keys(expected) as (keyof typeof payload)[];
  expect(Object.fromEntries(fields.map((field) => [field, payload[field]]))).toEqual(expected);
});
