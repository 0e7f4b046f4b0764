import { cpSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Todo } from "common/tasks";
import { vi } from "vitest";
import { clearRequestCache } from "@/core/api";
import { memoryStorage } from "@/core/testing";
import { startBackend } from "../../../server/testing";
import type { PageServices } from "./page";
import { createTasksStore } from "./store";

type Fault = {
  pattern: RegExp;
  until?: Promise<void>;
  arrival?: Promise<void>;
  status?: number;
  answerLost?: boolean;
};

/** A browser without pages around the real backend, joined by a network that tests can disturb. */
export function createNetwork() {
  let backend = startBackend(new Date());
  const me = backend.enter("alice");
  const storage = memoryStorage({ token: me.token });
  const window = Object.assign(new EventTarget(), {
    confirm: vi.fn(() => true),
    matchMedia: () => ({ matches: false }),
  });
  const navigator = { onLine: true, locks: createLocks() };
  /** The writes that reached the backend: "PUT /todos/7 {…}". */
  const writes: string[] = [];
  let faults: Fault[] = [];
  let underWay = 0;
  let stops: (() => void)[] = [];

  async function wait(until: Promise<void> | undefined) {
    if (!until) return;
    underWay--;
    await until;
    underWay++;
  }

  function hold(pattern: RegExp, part: "until" | "arrival") {
    let release = () => {};
    const end = new Promise<void>((resolve) => {
      release = resolve;
    });
    faults.push({ pattern, [part]: end });
    return release;
  }

  async function send(url: string, init: RequestInit): Promise<Response> {
    if (!navigator.onLine) throw new TypeError("Failed to fetch");
    const { method = "GET", body } = init;
    const line = [method, url.slice("/api".length), body].filter(Boolean).join(" ");
    const fault = faults.find(({ pattern }) => pattern.test(line));
    faults = faults.filter((other) => other !== fault);
    if (method !== "GET") writes.push(line);
    if (fault?.status) return new Response('{"error":"服务器不同意"}', { status: fault.status });
    await wait(fault?.arrival);
    const response = await backend.app.request(url, init);
    await wait(fault?.until);
    if (fault?.answerLost) throw new TypeError("Failed to fetch");
    return response;
  }

  vi.stubGlobal("localStorage", storage);
  vi.stubGlobal("window", window);
  vi.stubGlobal("document", Object.assign(new EventTarget(), { hidden: false, querySelector: () => null }));
  vi.stubGlobal("navigator", navigator);
  vi.stubGlobal("requestAnimationFrame", () => 0);
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    underWay++;
    return send(url, init).finally(() => underWay--);
  });
  clearRequestCache();

  /** Waits until every request that is not held has its answer and the page has taken it in. */
  async function quiet() {
    for (let calm = 0; calm < 4; calm = underWay > 0 ? 0 : calm + 1)
      await new Promise((resolve) => setImmediate(resolve));
  }

  return {
    me,
    writes,
    window,
    storage,
    quiet,
    clock: backend,
    async goOnline() {
      navigator.onLine = true;
      window.dispatchEvent(new Event("online"));
      await quiet();
    },
    goOffline() {
      navigator.onLine = false;
    },
    /** Lets every page hear that another tab has changed the queue. */
    tellTabs() {
      window.dispatchEvent(
        Object.assign(new Event("storage"), { key: `kelvadore:todo-offline:${me.userId}` }),
      );
    },
    /** The next request that fits gets this status in place of an answer. */
    refuse: (pattern: RegExp, status: number) => void faults.push({ pattern, status }),
    /** The next request that fits does its work, but nobody hears of it. */
    loseAnswer: (pattern: RegExp) => void faults.push({ pattern, answerLost: true }),
    /** The next request that fits is answered when the function it gives is called. */
    hold: (pattern: RegExp) => hold(pattern, "until"),
    /** The next request that fits reaches the backend when the function it gives is called. */
    delay: (pattern: RegExp) => hold(pattern, "arrival"),

    async add(fields: Partial<Todo>): Promise<Todo> {
      return (await me("POST /todos", { title: "写周报", ...fields })).body;
    },
    async change(id: number, patch: object): Promise<Todo> {
      return (await me(`PUT /todos/${id}`, patch)).body;
    },
    /** Copies what the backend holds. The function that it gives puts that back, for the pages. */
    backUp() {
      const copy = mkdtempSync(join(tmpdir(), "backup-"));
      cpSync(backend.backend.folder, copy, { recursive: true });
      return () => {
        backend.close();
        backend = startBackend(new Date(), copy);
      };
    },
    /** What the backend holds, flat, with the fields that matter to the test. */
    async todos<Field extends keyof Todo>(...fields: Field[]) {
      const flat = (todos: Todo[]): Todo[] => todos.flatMap((todo) => [todo, ...flat(todo.subtasks ?? [])]);
      const all = flat((await me("GET /todos")).body);
      return all.map((todo) => Object.fromEntries(fields.map((field) => [field, todo[field]])));
    },

    /** The task page of one tab, with the messages that it showed and has not closed. */
    async openPage(options: { preferences?: Record<string, string>; address?: string } = {}) {
      const messages: string[] = [];
      let undo = () => {};
      const say = (kind: string) => (text: string) => void messages.push(`${kind}${text}`);
      const preferences = { ...options.preferences };
      const services: PageServices = {
        userId: me.userId,
        preferences: {
          getPref: (key, fallback) => preferences[key] ?? fallback ?? "",
          setPrefs: (entries) => void Object.assign(preferences, entries),
        },
        toast: {
          success(text, action) {
            say("")(text);
            if (action) undo = action.onClick;
          },
          toast(text, _type, _duration, action) {
            this.success(text, action);
            return () => void messages.splice(messages.lastIndexOf(text), 1);
          },
          error: say("错误 "),
          info: say("提示 "),
        },
        isSignedIn: () => storage.getItem("token") === me.token,
        navigate: vi.fn(),
      };
      const store = createTasksStore(services, new URLSearchParams(options.address));
      const stop = store.start();
      stops.push(stop);
      await quiet();
      return {
        ...store,
        messages,
        preferences,
        stop,
        navigate: services.navigate,
        undo: () => undo(),
        /** The shown task with this title. */
        find(title: string): Todo {
          const todo = store.getState().todos.find((each) => each.title === title);
          if (!todo) throw new Error(`没有任务「${title}」`);
          return todo;
        },
      };
    },

    close() {
      for (const stop of stops) stop();
      stops = [];
      backend.close();
      vi.unstubAllGlobals();
    },
  };
}

/** The locks that tabs share, as far as the page uses them. */
function createLocks() {
  const held = new Map<string, Promise<unknown>>();
  return {
    query: async () => ({ held: [...held.keys()].map((name) => ({ name })) }),
    async request(name: string, { ifAvailable }: LockOptions, work: (lock: object | null) => Promise<void>) {
      if (ifAvailable && held.has(name)) return work(null);
      const turn = Promise.resolve(held.get(name)).then(() => work({ name }));
      held.set(name, turn);
      await turn.finally(() => held.get(name) === turn && held.delete(name));
    },
  };
}
