import type { Todo, TodoNews } from "common/tasks";
import { request } from "@/core/api";

/** The server's names of the lists that it gave. */
const names = new WeakMap<object, string>();

/** Gives all tasks of the user each time, though only those travel again that have changed since the last one. */
export function createTodosLoader() {
  let held: Todo[] = [];
  return async (): Promise<Todo[]> => {
    const known = held;
    // A header of our own would need the leave of a server on another origin, and an older one gives none.
    const Accept = `application/json;since=${names.get(known) ?? ""}`;
    const answer = await request<(TodoNews[number] | Todo)[]>("/todos", { headers: { Accept } });
    const [name, ...news] = answer;
    if (typeof name === "string") {
      names.set(answer, name);
      // In place: whoever else asks gets this array from the request cache, and wants all tasks.
      answer.shift();
      Object.assign(
        answer,
        news.flatMap((each) => (Array.isArray(each) ? known.slice(...each) : each)),
      );
    }
    const todos = answer as Todo[];
    // Those that were fetched ahead have no name.
    if (names.has(todos)) held = todos;
    return todos;
  };
}
