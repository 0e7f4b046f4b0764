import { expect, it } from "vitest";
import { sampleTodo } from "../testing";
import { arriveAt, distanceMeters, type PlaceStates, placedTodos } from "./places";

const OFFICE = { latitude: 31.2304, longitude: 121.4737 };
const WAYS = { in: OFFICE, out: { latitude: 31.24, longitude: 121.4737 } };

it("measures along the surface of the earth", () => {
  const beijing = { latitude: 39.9042, longitude: 116.4074 };
  expect(distanceMeters(OFFICE, beijing) / 1000).toBeCloseTo(1067, 0);
  expect(distanceMeters({ latitude: 0, longitude: 179.9 }, { latitude: 0, longitude: -179.9 })).toBeCloseTo(
    22_239,
    0,
  );
});

type Step = [minute: number, where: keyof typeof WAYS];

it.each<[string, "enter" | "leave", Step[], number[]]>([
  [
    "on the first crossing toward the place",
    "enter",
    [
      [0, "out"],
      [5, "in"],
    ],
    [5],
  ],
  [
    "not where the device already was",
    "enter",
    [
      [0, "in"],
      [5, "in"],
    ],
    [],
  ],
  [
    "after leaving and coming back",
    "enter",
    [
      [0, "in"],
      [5, "out"],
      [9, "in"],
    ],
    [9],
  ],
  [
    "on leaving",
    "leave",
    [
      [0, "in"],
      [5, "out"],
    ],
    [5],
  ],
  [
    "once in half an hour",
    "leave",
    [
      [0, "in"],
      [1, "out"],
      [9, "in"],
      [31, "out"],
      [40, "in"],
      [41, "out"],
    ],
    [1, 41],
  ],
])("a place reminds %s", (_case, location_trigger, steps, expected) => {
  const todo = sampleTodo({
    location_trigger,
    location_name: "公司",
    location_lat: OFFICE.latitude,
    location_lng: OFFICE.longitude,
    location_radius: 200,
  });
  let states: PlaceStates = {};
  const reminded = steps.filter(([minute, where]) => {
    const arrival = arriveAt(WAYS[where], placedTodos([todo]), states, (minute + 1) * 60_000);
    states = arrival.states;
    return arrival.reminders.length > 0;
  });
  expect(reminded.map(([minute]) => minute)).toEqual(expected);
});

it.each([
  ["enter", "公司", "已到达「公司」：写周报"],
  ["leave", null, "已离开指定位置：写周报"],
])("says where one is: %s %s", (location_trigger, location_name, text) => {
  const todo = sampleTodo({
    location_trigger,
    location_name,
    location_lat: 0,
    location_lng: 0,
    location_radius: 100,
  });
  const inside = location_trigger === "enter";
  const position = { latitude: inside ? 0 : 1, longitude: 0 };
  const { reminders } = arriveAt(position, placedTodos([todo]), { [todo.id]: { inside: !inside } }, 1);
  expect(reminders.map((reminder) => reminder.text)).toEqual([text]);
});
