import { addPlugin, SHELL_ORIGIN, serveFrom } from "./support/mobile-shell";
import { expect, signedInState, test } from "./support/test";

test.use({
  baseURL: SHELL_ORIGIN,
  // On a phone the composer's sheet adds an entry of its own to the history, which would count as a visit.
  storageState: async ({ backend, account }, use) => use(signedInState(backend, account, SHELL_ORIGIN)),
});

test("what the phone captured leads to the quick notes, one after the other", async ({
  page,
  backend,
  account,
}) => {
  const ownerId = account.user.id;
  // Read anew at each call, so it stays pending until acknowledged and can be set again later.
  let capture: object | undefined = { id: "c1", mode: "text" };
  const plugin = await addPlugin(page, "QuickNoteCapture", {
    getPendingCapture: () => ({ capture }),
    getPendingTranscripts: () => ({
      transcripts: [
        { ownerId: ownerId + 1, recognitionId: "foreign", text: "别人的话" },
        { ownerId, recognitionId: "blank", text: " " },
        { ownerId, recognitionId: "r1", text: "买牛奶" },
      ],
    }),
    acknowledgeCapture: () => {
      capture = undefined;
    },
    acknowledgeTranscript: () => ({}),
  });
  const visited: string[] = [];
  page.on("framenavigated", (frame) => visited.push(new URL(frame.url()).hash));
  const captures = () => visited.filter((hash) => hash.includes("capture="));
  await serveFrom(page, SHELL_ORIGIN, backend);

  await page.goto("/#/habits");
  // The transcript of another owner and the blank one lead nowhere. The colon of "transcript:r1"
  // is encoded as %3A.
  const once = ["#/notes?capture=text&captureId=c1", "#/notes?capture=text&captureId=transcript%3Ar1"];
  await expect.poll(captures).toEqual(once);
  await expect(page).toHaveURL(/#\/notes$/);

  capture = { id: "", mode: "voice" };
  await plugin.emit("captureRequested");
  await plugin.emit("transcriptReady");
  // A visit that must not come cannot be awaited, hence a pause. The capture has no id, and r1 is
  // still handed out, but was already visited.
  await page.waitForTimeout(300);
  expect(captures()).toEqual(once);
});
