import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall } from "@/core/testing";
import { type ImageProgress, loadRemoteImages } from "./remote-images";

const loadRemoteImage = vi.hoisted(() => vi.fn());
vi.mock("@/core/api", () => ({ api: { mail: { loadRemoteImage } } }));

const MIB = 1024 * 1024;
const calls = new Map<string, ReturnType<typeof createCall>>();
/** The cache outlives a test, so each has a mail of its own. */
let emailId = 0;

beforeEach(() => {
  vi.useFakeTimers();
  emailId += 1;
  loadRemoteImage.mockReset().mockImplementation((_id, token) => {
    calls.set(token, createCall());
    return calls.get(token)?.promise;
  });
  vi.spyOn(URL, "createObjectURL").mockReturnValue("blob:picture");
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function start(tokens: string, hasWithheld = false) {
  const seen: { placed: string; progress?: ImageProgress } = { placed: "" };
  const end = loadRemoteImages({
    emailId,
    tokens: [...tokens],
    hasWithheld,
    place: (token) => Object.assign(seen, { placed: seen.placed + token }),
    report: (progress) => Object.assign(seen, { progress }),
  });
  return { seen, end };
}

const asked = () => loadRemoteImage.mock.calls.map(([, token]) => token).join("");

async function arrives(token: string, size: number | "failure" = 1) {
  if (size === "failure") calls.get(token)?.fail();
  else calls.get(token)?.answer({ size });
  await vi.advanceTimersByTimeAsync(0);
}

test("four load at a time, and one that would pass the budget is skipped", async () => {
  const { seen } = start("abcdefg");
  expect(asked()).toBe("abcd");
  await arrives("a", 19 * MIB);
  await arrives("b", 2 * MIB);
  await arrives("c", MIB);
  for (const token of "def") await arrives(token);
  expect(asked()).toBe("abcdef");
  expect(seen).toEqual({ placed: "ac", progress: { status: "partial", loaded: 2 } });
});

test("trying again asks only for what failed, and the old addresses are revoked", async () => {
  const revoke = vi.spyOn(URL, "revokeObjectURL");
  const first = start("ab");
  await arrives("a");
  await arrives("b", "failure");
  first.end();
  expect(revoke).toHaveBeenCalledTimes(1);
  const { seen } = start("ab");
  await arrives("b");
  expect(asked()).toBe("abb");
  expect(seen).toEqual({ placed: "ab", progress: { status: "ready", loaded: 2 } });
});

test("a run gives up after 35 seconds, while its fetch goes on for the next", async () => {
  const first = start("a");
  await vi.advanceTimersByTimeAsync(35_000);
  const second = start("a", true);
  await arrives("a");
  expect(asked()).toBe("a");
  expect(first.seen).toEqual({ placed: "", progress: { status: "failed", loaded: 0 } });
  expect(second.seen).toEqual({ placed: "a", progress: { status: "partial", loaded: 1 } });
});
