/*
 * Checks that a transcript is acknowledged only after it has been stored in the draft. A fake
 * plugin holds one transcript while writing to storage fails, then works again. The real merge and
 * the real taker run together, so the test covers the order between them.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { memoryStorage } from "@/core/testing";
import { mergeTranscriptIntoDraft } from "./mergeTranscriptIntoDraft";
import { takeTranscripts } from "./takeTranscripts";

/**
 * vi.mock is lifted above the imports, so the object its factory uses has to be hoisted as well.
 */
const plugin = vi.hoisted(() => ({
  waiting: [] as object[],
  addListener: async () => ({ remove() {} }),
  getPendingTranscripts: async () => ({ transcripts: [...plugin.waiting] }),
  acknowledgeTranscript: async () => {
    plugin.waiting = [];
  },
}));
vi.mock("@/core/host/quick-capture", async (original) => ({
  ...(await original<object>()),
  QuickNoteCapture: plugin,
}));

beforeEach(() => void vi.stubGlobal("localStorage", memoryStorage()));
afterEach(() => void vi.unstubAllGlobals());

it("leaves speech with the phone while the browser's storage is full", async () => {
  const messages: string[] = [];
  const say = (text: string) => void messages.push(text);
  let draft = "前文";
  const taker = takeTranscripts({
    ownerId: 1,
    apply(transcript) {
      const { text, applied } = mergeTranscriptIntoDraft("draft", draft, transcript);
      draft = text;
      return applied;
    },
    toast: { info: say, error: say },
  });
  // The taker's own first fetch waits for addListener to settle, so this transcript and the
  // failing setItem are in place before it.
  plugin.waiting = [{ ownerId: 1, recognitionId: "r1", text: "说的话" }];
  const { setItem } = localStorage;
  localStorage.setItem = () => {
    throw new Error("QuotaExceededError");
  };
  await taker.take();
  expect([draft, plugin.waiting.length, messages[0]]).toEqual([
    "前文",
    1,
    expect.stringContaining("已保留在手机中"),
  ]);
  localStorage.setItem = setItem;
  await taker.take();
  // A further take finds nothing waiting and must not add the words twice.
  await taker.take();
  expect([draft, plugin.waiting.length]).toEqual(["前文\n说的话", 0]);
  taker.stop();
});
