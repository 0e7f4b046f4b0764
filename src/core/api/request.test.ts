/*
 * Checks `request` and its companions: the cache, time-outs, cancelling, the end of a session and
 * the texts of errors. Most tests use the fake `server`, which keeps each request in `arrived`
 * until the test answers or fails it, so that answers can come in any order. Time stands still
 * until a test moves the clock. The cache and the handler live in the module, hence the reset
 * before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { memoryStorage } from "../testing";
import {
  ApiError,
  authorizedFetch,
  clearRequestCache,
  fresh,
  getAuthToken,
  noteImageUrl,
  renewToken,
  request,
  setUnauthorizedHandler,
} from "./request";

/** The requests that reached the server; each waits until the test answers it. */
let arrived: { path: string; answer: (body?: unknown, status?: number) => void; fail: () => void }[] = [];

/**
 * Behaves like `fetch` towards a signal, even one aborted beforehand. An aborted request is still
 * listed in `arrived`; answering it later changes nothing, as a promise settles once.
 */
function server(url: string, { signal }: RequestInit): Promise<Response> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(new DOMException("aborted", "AbortError"));
    if (signal?.aborted) abort();
    signal?.addEventListener("abort", abort);
    arrived.push({
      path: url.replace(/^\/api/, ""),
      // Without a body the answer is an empty text, which is not valid JSON.
      answer: (body, status = 200) =>
        resolve(new Response(body === undefined ? "" : JSON.stringify(body), { status })),
      fail: () => reject(new TypeError("Failed to fetch")),
    });
  });
}

const onUnauthorized = vi.fn();
/**
 * Turns a rejection into a value. Calling it at once also gives the promise a handler before the
 * clock moves, so no rejection goes unhandled.
 */
const outcome = (pending: Promise<unknown>) => pending.catch((error: ApiError) => error);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  vi.stubGlobal("fetch", server);
  vi.stubGlobal("localStorage", memoryStorage({ token: "t" }));
  arrived = [];
  onUnauthorized.mockClear();
  setUnauthorizedHandler(onUnauthorized);
  clearRequestCache();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it.each(["answers", "fails"])(
  "a fresh read renews its own path alone, even when an older one %s later",
  async (end) => {
    const lists = request("/todo-lists");
    arrived[0]?.answer("lists");
    await lists;
    const older = outcome(request("/todos"));
    const renewed = fresh(() => request("/todos"));
    arrived[2]?.answer("new");
    expect(await renewed).toBe("new");
    if (end === "answers") arrived[1]?.answer("old");
    else arrived[1]?.fail();
    await older;

    const again = [request("/todos"), request("/todo-lists")];
    expect(arrived).toHaveLength(3);
    expect(await Promise.all(again)).toEqual(["new", "lists"]);
    // A fresh read goes to the server although an answer for this path is still kept.
    fresh(() => request("/todo-lists"));
    expect(arrived).toHaveLength(4);
  },
);

it("asks once for identical reads and keeps the answer for five minutes", async () => {
  const together = [request("/todos"), request("/todos")];
  arrived[0]?.answer([1]);
  expect(await Promise.all(together)).toEqual([[1], [1]]);
  // One millisecond short of the 300,000 that make five minutes; the next step reaches the limit,
  // where the answer no longer counts.
  vi.advanceTimersByTime(299_999);
  expect(await request("/todos")).toEqual([1]);
  expect(arrived).toHaveLength(1);

  vi.advanceTimersByTime(1);
  void request("/todos");
  expect(arrived).toHaveLength(2);
});

// Kept answers belong to the token they were read with, so another token asks the server again.
it("keeps the answers of one session from the next", async () => {
  const mine = request("/todos");
  arrived[0]?.answer(["mine"]);
  await mine;
  vi.stubGlobal("localStorage", memoryStorage({ token: "another" }));
  void request("/todos");
  expect(arrived).toHaveLength(2);
});

// The method counts in small letters too. Saving settings and checking reminders are writes that
// leave kept answers in place.
it.each([
  ["POST", "/todos", true],
  ["delete", "/notes/5", true],
  ["PUT", "/settings", false],
  ["POST", "/anniversaries/reminders/check", false],
])("%s %s empties the cache: %s", async (method, path, empties) => {
  const first = request("/todo-lists");
  arrived[0]?.answer([]);
  await first;
  void request(path, { method });
  void request("/todo-lists");
  expect(arrived.filter((one) => one.path === "/todo-lists")).toHaveLength(empties ? 2 : 1);
});

// Covers the overlaps of a read and a write. The read may have seen the state before the write, so
// its answer goes to its caller but must not be kept, whichever of the two ends first.
it.each([
  ["read", "write", "read answered", "write answered"],
  ["read", "write", "write answered", "read answered"],
  ["write", "read", "read answered", "write answered"],
  ["write", "read", "write answered", "read answered"],
])("never keeps what a read found while a write ran: %s, %s, %s, %s", async (...steps) => {
  const pending: Record<string, Promise<unknown>> = {};
  for (const step of steps) {
    // A step of one word sends the request; one that ends in "answered" answers it and waits for
    // it to finish.
    const [name = "", answered] = step.split(" ");
    const path = name === "read" ? "/todos" : "/todos/7";
    if (!answered) {
      pending[name] = request(path, { method: name === "read" ? "GET" : "PUT" });
    } else {
      arrived.find((one) => one.path === path)?.answer({ completed: false });
      await pending[name];
    }
  }
  void request("/todos");
  expect(arrived.filter((one) => one.path === "/todos")).toHaveLength(2);
});

// The loop makes requests 0 and 1. Request 2 shows that neither was kept, and request 3 that
// "no-store" passes over the answer kept from request 2.
it("neither reads nor fills the cache for a fresh or cancellable read", async () => {
  for (const options of [{ cache: "no-store" }, { signal: new AbortController().signal }] as const) {
    const fresh = request("/todos", options);
    arrived.at(-1)?.answer([]);
    await fresh;
  }
  const kept = request("/todos");
  arrived[2]?.answer([]);
  await kept;
  void request("/todos", { cache: "no-store" });
  expect(arrived).toHaveLength(4);
});

// Both callers share one request and so one failure. It is not kept, so the next read tries again.
it("gives a failure to everybody who waits and asks anew afterwards", async () => {
  const together = [outcome(request("/todos")), outcome(request("/todos"))];
  arrived[0]?.fail();
  for (const error of await Promise.all(together)) {
    expect(error).toMatchObject({ message: "网络连接失败，请检查网络设置", status: undefined });
  }
  void request("/todos");
  expect(arrived).toHaveLength(2);
});

// Paths with `/import` or `/upload` get 60 seconds instead of 15, even where the word stands in
// the query. A time-out given by the caller wins, and 0 is taken as a value, not as missing.
it.each([
  ["/todos", undefined, 15_000],
  ["/import/preview", undefined, 60_000],
  ["/notes?next=/upload", undefined, 60_000],
  ["/import", 1800, 1800],
  ["/todos", 0, 0],
])("%s with the time-out %s gives up after %i ms", async (path, timeoutMs, wait) => {
  const settled = vi.fn();
  const pending = outcome(request(path, { method: "POST", timeoutMs })).then((error) => {
    settled();
    return error;
  });
  if (wait > 0) await vi.advanceTimersByTimeAsync(wait - 1);
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(await pending).toMatchObject({ message: "请求超时，请检查网络后重试", status: undefined });
});

// Time-out and cancel hold until the response begins. This stream breaks if the signal passed to
// `fetch` is aborted, so the body can be read in full just when a late event no longer reaches
// that signal.
it.each(["time-out", "cancel"])("reads a slow body in spite of a late %s", async (event) => {
  const caller = new AbortController();
  let finishBody = () => {};
  vi.stubGlobal("fetch", async (_: string, { signal }: RequestInit) => {
    const body = new ReadableStream({
      start(controller) {
        signal?.addEventListener("abort", () => controller.error(signal.reason));
        finishBody = () => {
          controller.enqueue(new TextEncoder().encode("[1]"));
          controller.close();
        };
      },
    });
    return new Response(body);
  });
  const pending = request("/todos", { signal: caller.signal });
  // Lets `fetch` answer before the time-out or the cancel comes; the body is still open then.
  await vi.advanceTimersByTimeAsync(1);
  if (event === "cancel") caller.abort();
  else await vi.advanceTimersByTimeAsync(60_000);
  finishBody();
  expect(await pending).toEqual([1]);
});

// A signal aborted before the call counts as a cancel as well. When the time-out has struck first,
// a later cancel does not change the reason, and the name stays "Error".
it("tells a cancel from a time-out", async () => {
  const caller = new AbortController();
  const cancelled = outcome(request("/todos", { signal: caller.signal }));
  caller.abort();
  expect(await cancelled).toMatchObject({ message: "请求已取消", name: "AbortError" });
  expect(await outcome(request("/todos", { signal: caller.signal }))).toMatchObject({ name: "AbortError" });

  const late = new AbortController();
  const timedOut = outcome(request("/todos", { signal: late.signal }));
  vi.advanceTimersByTime(15_000);
  late.abort();
  expect(await timedOut).toMatchObject({ message: "请求超时，请检查网络后重试", name: "Error" });
});

// The columns after the body are the message, the token left over and the number of sign-outs. A
// refused user login keeps the token; a refused logout drops it without calling the handler; the
// other paths do both.
it.each([
  ["/auth/login", { error: "账号已停用" }, "账号已停用", "t", 0],
  ["/auth/login", undefined, "用户名或密码错误", "t", 0],
  ["/auth/logout", undefined, "登录状态已失效，请重新登录", null, 0],
  ["/admin/login", { error: "密码错误" }, "密码错误", null, 1],
  ["/todos", undefined, "登录状态已失效，请重新登录", null, 1],
])("401 on %s with %o: %s", async (path, body, message, token, signOuts) => {
  const pending = outcome(request(path, { method: "POST" }));
  arrived[0]?.answer(body, 401);
  expect(await pending).toMatchObject({ message, status: undefined });
  expect(getAuthToken()).toBe(token);
  expect(onUnauthorized).toHaveBeenCalledTimes(signOuts);
});

// Request 0 changes the password and request 1 gets the 401. While `renewToken` runs, that 401 may
// stem from the old token, so judgement waits until the new one is stored.
it("a 401 that overtakes the answer with a new token ends no session", async () => {
  const renewed = renewToken(async () => {
    const { token } = (await request("/auth/password", { method: "PUT" })) as { token: string };
    localStorage.setItem("token", token);
  });
  const pending = outcome(request("/todos"));
  arrived[1]?.answer({}, 401);
  // A whole second passes with the renewal still open; signing out in this time would call the
  // handler.
  await vi.advanceTimersByTimeAsync(1000);
  arrived[0]?.answer({ token: "newer" });
  await Promise.all([renewed, pending]);
  expect(getAuthToken()).toBe("newer");
  expect(onUnauthorized).not.toHaveBeenCalled();
});

// The request went out with "t", but by the time of its 401 the stored token is "newer". The
// caller gets the error, and the session stays.
it("a late 401 to an earlier session leaves the present one alone", async () => {
  const pending = outcome(request("/todos"));
  localStorage.setItem("token", "newer");
  arrived[0]?.answer({}, 401);
  expect(await pending).toMatchObject({ message: "登录状态已失效，请重新登录" });
  expect(getAuthToken()).toBe("newer");
  expect(onUnauthorized).not.toHaveBeenCalled();
});

// The server's `error` comes first, its `message` is passed over, and otherwise the status picks
// the text. `current` is handed on with the error so that a caller can see the state it collided
// with.
it.each([
  [404, { message: "Not Found" }, "请求的内容不存在"],
  [422, { error: "标题不能为空", message: "Forbidden" }, "标题不能为空"],
  [503, undefined, "服务暂时不可用，请稍后重试"],
  [418, undefined, "请求失败（错误码 418）"],
  [409, { error: "内容已更新", current: { revision: 4 } }, "内容已更新"],
])("%i with %o is told as %s", async (status, body, message) => {
  const pending = outcome(request("/todos/7", { method: "PUT" }));
  arrived[0]?.answer(body, status);
  const error = await pending;
  expect(error).toBeInstanceOf(ApiError);
  expect(error).toMatchObject({ message, status, current: (body as { current?: unknown })?.current });
});

// `request` expects JSON even from a deletion; the reading of uploads is more lenient and takes
// such an answer as an empty record.
it("refuses a success without JSON", async () => {
  const pending = outcome(request("/todos/7", { method: "DELETE" }));
  arrived[0]?.answer();
  expect(await pending).toMatchObject({
    message: "服务返回的数据格式异常，请刷新页面后重试",
    status: undefined,
  });
});

// The module is loaded anew after the globals are replaced, so whatever it reads from them while
// loading comes from the stubs. The path in `arrived` stays a full address here, because `server`
// cuts off `/api` just at the start.
it("says why the desktop shell's own backend does not answer", async () => {
  vi.resetModules();
  vi.stubGlobal("location", new URL("http://localhost:5000/"));
  vi.stubGlobal("window", { desktopBridge: { getBackendStatus: async () => ({ error: "端口被占用" }) } });
  const desktop = await import("./request");
  const pending = outcome(desktop.request("/todos"));
  expect(arrived[0]?.path).toBe("http://127.0.0.1:3001/api/todos");
  arrived[0]?.fail();
  expect(await pending).toMatchObject({ message: "本地服务未启动：端口被占用" });
  expect(desktop.noteImageUrl("/uploads/a.png")).toBe("http://127.0.0.1:3001/api/notes/images/a.png");
});

// The first path is rewritten to the image route. With a query, a name outside plain Latin letters
// or the ending `.svg`, the path comes back unchanged.
it.each([
  ["/uploads/Bild_1.PNG", "/api/notes/images/Bild_1.PNG"],
  ["/uploads/a.png?size=2", "/uploads/a.png?size=2"],
  ["/uploads/报告.png", "/uploads/报告.png"],
  ["/uploads/a.svg", "/uploads/a.svg"],
])("shows the image %s from %s", (path, address) => {
  expect(noteImageUrl(path)).toBe(address);
});

// The zone travels in the Accept header. Rows marked false may have no such header at all, which
// counts as not told.
it.each([
  ["POST", "/habits/1/toggle", true],
  ["GET", "/habits?archived=false", true],
  ["GET", "/notes/stats", true],
  ["GET", "/notes?paged=true", false],
  ["GET", "/todos", false],
  ["POST", "/mail/webmail/launch", false],
])("only what may turn on the day waits for the browser to tell its zone: %s %s", (method, path, isTold) => {
  const fetch = vi.fn(async (..._request: [unknown, RequestInit]) => new Response("{}"));
  vi.stubGlobal("fetch", fetch);
  // Not awaited: the next line looks at the call at once, so `fetch` must have been called by the
  // time `authorizedFetch` returns.
  authorizedFetch(path, { method });
  const accept = new Headers(fetch.mock.calls[0]?.[1].headers).get("Accept");
  expect(accept?.startsWith("*/*;zone=") ?? false).toBe(isTold);
});
