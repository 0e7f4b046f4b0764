import type { Todo } from "common/tasks";
import { afterEach, beforeEach, expect, it } from "vitest";
import { api, clearRequestCache } from "@/core/api";
import { dice } from "../testing";
import { createTodosLoader } from "./createTodosLoader";
import { createNetwork } from "./testing";

let net: ReturnType<typeof createNetwork>;
beforeEach(() => {
  net = createNetwork();
});
afterEach(() => net.close());

it("gives the tasks that the server has, whatever has happened to them since the last time", async () => {
  const roll = dice(11);
  const pick = <Item>(items: readonly Item[]) => items[roll(items.length)] as Item;
  const alice = net.me;
  const bob = net.clock.enter("bob");
  const list: number = (await alice("POST /todo-lists", { name: "装修" })).body.id;
  const members = `/todo-lists/${list}/members`;
  const pages = [alice, alice, bob].map((user) => ({ user, loadTodos: createTodosLoader() }));
  const made: number[] = [(await net.add({ list_id: list })).id];

  /** Some of these are refused, as one person's task is to the other. */
  async function change(step: number) {
    const user = pick([alice, alice, bob]);
    const [id, other, third] = [pick(made), pick(made), pick(made)];
    const list_id = pick([list, list, undefined]);
    const [route, body] = pick<[string, object?]>([
      ["POST /todos", { title: `第 ${step} 步`, list_id }],
      ["POST /todos", { title: `第 ${step} 步`, parent_id: id }],
      [`PUT /todos/${id}`, { completed: pick([true, false]) }],
      [`PUT /todos/${id}`, { parent_id: pick([null, other]) }],
      [`PUT /todos/${id}`, { list_id }],
      [`PUT /todos/${id}`, { assignee_id: pick([null, bob.userId]) }],
      ["POST /todos/reorder", { items: [{ id }, { id: other }, { id: third }] }],
      [`DELETE /todos/${id}`],
      [`POST /todos/${id}/restore`],
      [`POST ${members}`, { account: "bob", role: pick(["viewer", "editor"]) }],
      [`DELETE ${members}/${bob.userId}`],
      ["PUT /auth/profile", { display_name: `${user === bob ? "小波" : "小爱"}${step}` }],
    ]);
    const answer = await user(route, body);
    if (route === "POST /todos" && answer.status === 200) made.push(answer.body.id);
  }

  for (let step = 0; step < 150; step++) {
    await change(step);
    const { user, loadTodos } = pick(pages);
    net.storage.setItem("token", user.token);
    const all = async (): Promise<Todo[]> => (await user("GET /todos")).body;
    clearRequestCache();
    switch (roll(5)) {
      case 0:
        net.loseAnswer(/^GET \/todos$/);
        await expect(loadTodos()).rejects.toThrow();
        break;
      case 1: {
        const before = await all();
        const release = net.hold(/^GET \/todos$/);
        const early = loadTodos();
        await net.quiet();
        await change(step);
        clearRequestCache();
        expect({ step, todos: await loadTodos() }).toEqual({ step, todos: await all() });
        release();
        expect({ step, todos: await early }).toEqual({ step, todos: before });
        break;
      }
      case 2:
        // Fetched ahead by the shell.
        await api.todos.list();
        expect({ step, todos: await loadTodos() }).toEqual({ step, todos: await all() });
        break;
      default:
        expect({ step, todos: await loadTodos() }).toEqual({ step, todos: await all() });
        // From the request cache.
        expect({ step, todos: await api.todos.list() }).toEqual({ step, todos: await all() });
    }
  }
});
