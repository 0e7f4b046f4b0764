/*
 * Drives `useLoad` through a hook rendered without a browser, mostly with requests that stay open
 * until a test settles them. `useList` adds one entry to `calls` for each request, so an index
 * there is the order of asking. `answer` and `step` settle a request or run an action and let
 * React follow before the next expectation. The cache test instead goes through `request` with a
 * stubbed `fetch`.
 */
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { request } from "../api";
import { createCall } from "../testing";
import { renderHook, step } from "./testing";
import { useLoad } from "./useLoad";

let calls: (ReturnType<typeof createCall<string[]>> & { key: string })[];

type ListProps = { key: string; enabled?: boolean; pauseMs?: number };

function useList({ key, ...options }: ListProps) {
  const ask = () => {
    const call = { key, ...createCall<string[]>() };
    calls.push(call);
    return call.promise;
  };
  return useLoad(key, ask, options);
}

/**
 * An index that was not asked for does nothing here; the expectation after it is what fails.
 */
const answer = (index: number, ...data: string[]) => step(() => calls[index]?.answer(data));

beforeEach(() => {
  calls = [];
});
afterEach(() => {
  vi.useRealTimers();
  // Also takes back the `window` and `document` that `renderHook` stubs.
  vi.unstubAllGlobals();
});

test("keeps its data through reloads, of which the latest counts", async () => {
  const list = await renderHook(useList, { key: "a" });
  // The store starts out as loading, so the first load has no state to set and causes no second
  // render.
  expect(list.renders).toHaveLength(1);
  expect(list.renders[0]).toMatchObject({ data: undefined, isLoading: true });
  await answer(0, "first");
  await step(list.now.reload);
  await step(() => calls[1]?.fail());
  expect(list.now).toMatchObject({ data: ["first"], isLoading: false, error: "offline" });

  // These are calls 2, 3 and 4. Only 4 is the latest, so the answer of 3 and the failure of 2,
  // both arriving after it, change nothing.
  for (let times = 0; times < 3; times++) await step(list.now.reload);
  expect(list.now).toMatchObject({ data: ["first"], isLoading: true, error: "" });
  await answer(4, "latest");
  await answer(3, "late");
  await step(() => calls[2]?.fail());
  expect(list.now).toMatchObject({ data: ["latest"], isLoading: false, error: "" });
});

test("nothing of one key shows under another, not even for one render", async () => {
  const list = await renderHook(useList, { key: "a" });
  await answer(0, "of a");
  await step(list.now.reload);
  const earlier = list.now;
  // Empties the array in place, since `renderHook` goes on pushing into this same one.
  list.renders.length = 0;
  await list.render({ key: "b" });
  await answer(1, "late of a");
  // `earlier` holds the actions of the loader for "a". What they set lands in a store that is no
  // longer read, and their reloads stop early because that loader is not wanted any more.
  await step(() => earlier.set(["set for a"]));
  await step(earlier.reload);
  expect(list.renders.filter(({ data, isLoading }) => data || !isLoading)).toEqual([]);
  expect(calls.map(({ key }) => key)).toEqual(["a", "a", "b"]);
  await answer(2, "of b");
  expect(list.now.data).toEqual(["of b"]);
});

test("a local change shows at once, and no answer from before it takes it back", async () => {
  const list = await renderHook(useList, { key: "a" });
  await answer(0, "one");
  await step(() => list.now.patch((data) => [...data, "two"]));
  // With no load running, a patch changes the store and cancels a renewal, but asks nothing.
  expect(calls).toHaveLength(1);
  await step(list.now.reload);
  // This patch comes while call 1 is open, so it starts call 2 and call 1 no longer counts. Call 2
  // was asked after the change, so its answer may replace everything.
  await step(() => list.now.patch((data) => [...data, "three"]));
  await answer(1, "one", "two");
  expect(list.now.data).toEqual(["one", "two", "three"]);
  await answer(2, "one", "two", "three", "from elsewhere");
  expect(list.now.data).toHaveLength(4);
});

test("asks nothing while it is not enabled, or for a key that is typed over within the pause", async () => {
  vi.useFakeTimers();
  const list = await renderHook(useList, { key: "", enabled: false } as ListProps);
  // The store itself still says loading; the hook reports it only while enabled.
  expect(list.now.isLoading).toBe(false);
  // Each key waits 199 of its 200 ms. The new key clears the timer of the one before, so 398 ms
  // pass without a request, and one more millisecond asks for the second key alone.
  for (const key of ["周", "周报"]) {
    await list.render({ key, pauseMs: 200 });
    await step(() => vi.advanceTimersByTime(199));
  }
  expect(calls).toEqual([]);
  await step(() => vi.advanceTimersByTime(1));
  expect(calls.map(({ key }) => key)).toEqual(["周报"]);
});

test("reload gets past the request cache, reloadCached does not", async () => {
  let version = 0;
  vi.stubGlobal("fetch", async () => Response.json(++version));
  const habits = await renderHook(() => useLoad("all", () => request("/habits")), undefined);
  // `act` is given the action itself and waits for its promise, which `step` would drop. The first
  // load fetched 1, so still seeing 1 means that no second fetch took place.
  await act(habits.now.reloadCached);
  expect(habits.now.data).toBe(1);
  await act(habits.now.reload);
  expect(habits.now.data).toBe(2);
});

test("a renewal shows nothing but its answer, and none that a local change has outdated", async () => {
  const list = await renderHook(useList, { key: "a" });
  await answer(0, "one");
  const before = list.renders.length;
  await step(list.now.renew);
  await step(() => calls[1]?.fail());
  await step(list.now.renew);
  await answer(2, "one", "from elsewhere");
  // Call 3 is open when the patch comes. A renewal does not count as loading, so the patch cancels
  // it without asking again.
  await step(list.now.renew);
  await step(() => list.now.patch((data) => [...data, "own"]));
  await answer(3, "one", "from elsewhere");
  expect(list.now.data).toEqual(["one", "from elsewhere", "own"]);
  const since = list.renders.slice(before);
  expect(since.filter(({ isLoading, error }) => isLoading || error)).toEqual([]);
});
