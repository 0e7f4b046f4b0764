import type { Todo } from "common/tasks";

const EARTH_RADIUS_M = 6_371_000;
const COOLDOWN_MS = 30 * 60_000;

export interface Position {
  latitude: number;
  longitude: number;
}

/** On which side of its task's circle the device was last seen, and when that task last reminded. */
export type PlaceStates = Readonly<Record<string, { inside: boolean; lastTriggered?: number }>>;

/** The great-circle distance. */
export function distanceMeters(from: Position, to: Position) {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const halfSine = (degrees: number) => Math.sin(radians(degrees) / 2) ** 2;
  const square =
    halfSine(to.latitude - from.latitude) +
    Math.cos(radians(from.latitude)) *
      Math.cos(radians(to.latitude)) *
      halfSine(to.longitude - from.longitude);
  return 2 * EARTH_RADIUS_M * Math.asin(Math.min(1, Math.sqrt(square)));
}

export interface PlacedTodo {
  todo: Todo;
  place: Position;
  radius: number;
}

/** The open tasks that remind at a place. */
export const placedTodos = (todos: Todo[]): PlacedTodo[] =>
  todos.flatMap((todo) => {
    const { location_lat: latitude, location_lng: longitude, location_radius: radius } = todo;
    const isComplete = !todo.completed && todo.location_trigger && radius;
    return isComplete && latitude !== null && longitude !== null
      ? [{ todo, place: { latitude, longitude }, radius }]
      : [];
  });

/** What a new position means: the tasks that remind, with their texts, and the states to remember. */
export function arriveAt(position: Position, placed: PlacedTodo[], before: PlaceStates, now: number) {
  const reminders: { todo: Todo; text: string }[] = [];
  const states: Record<string, PlaceStates[string]> = { ...before };
  for (const { todo, place, radius } of placed) {
    const inside = distanceMeters(position, place) <= radius;
    const known = before[todo.id];
    const isWanted = inside === (todo.location_trigger === "enter");
    const isRested = !known?.lastTriggered || now - known.lastTriggered > COOLDOWN_MS;
    const reminds = known !== undefined && known.inside !== inside && isWanted && isRested;
    states[todo.id] = { inside, lastTriggered: reminds ? now : known?.lastTriggered };
    if (!reminds) continue;
    const name = todo.location_name ? `「${todo.location_name}」` : "指定位置";
    reminders.push({ todo, text: `${inside ? "已到达" : "已离开"}${name}：${todo.title}` });
  }
  return { reminders, states };
}
