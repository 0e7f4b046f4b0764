import { afterEach, beforeEach, expect, test, vi } from "vitest";

const answer = vi.fn();
beforeEach(() => {
  vi.resetModules();
  vi.useFakeTimers();
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("document", { querySelector: () => ({ content: "13.28.1" }) });
  vi.stubGlobal(
    "fetch",
    answer.mockReset().mockImplementation(async () => Response.json({ version: "13.29.0" })),
  );
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function openPage(address: string) {
  vi.stubGlobal("location", new URL(address));
  return { ...(await import("./web-update")), ...(await import("./update-info")) };
}

test("the server is asked at most once in five minutes, unless the user wants to know", async () => {
  const { checkWebVersion } = await openPage("https://work.example/#/todos");
  const found = { version: "13.29.0", currentVersion: "13.28.1", web: true };
  expect(await checkWebVersion()).toMatchObject(found);
  vi.advanceTimersByTime(4 * 60_000);
  expect(await checkWebVersion()).toMatchObject(found);
  expect(answer).toHaveBeenCalledTimes(1);
  await checkWebVersion(true);
  expect(answer).toHaveBeenCalledTimes(2);

  // A check that failed counts too.
  vi.advanceTimersByTime(6 * 60_000);
  answer.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  await expect(checkWebVersion()).rejects.toThrow("请检查网络连接");
  await checkWebVersion();
  expect(answer).toHaveBeenCalledTimes(3);
});

test("a new build does not push aside a new core of the desktop shell", async () => {
  const { checkWebVersion, publishUpdateInfo } = await openPage("https://work.example/");
  const light = { version: "13.28.9", currentVersion: "13.28.1" };
  publishUpdateInfo(light);
  expect(await checkWebVersion(true)).toMatchObject({ web: true });
  const core = { version: "3.2.0", currentVersion: "3.1.4", requiresReinstall: true };
  publishUpdateInfo(core);
  expect(await checkWebVersion(true)).toEqual(core);
});

test.each(["http://localhost:3001/", "http://127.0.0.1:3001/", "file:///app/index.html"])(
  "a page from %s is not looked after by the server",
  async (address) => {
    const { checkWebVersion } = await openPage(address);
    expect(await checkWebVersion(true)).toBeUndefined();
    expect(answer).not.toHaveBeenCalled();
  },
);
