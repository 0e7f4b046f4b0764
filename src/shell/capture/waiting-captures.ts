import { createLatest } from "@/core/async";
import {
  isQuickCaptureHandled,
  isValidQuickCapture,
  type QuickCapture,
  QuickNoteCapture,
} from "@/core/host/quick-capture";

type Show = (capture: QuickCapture | undefined) => void;

/** Asks once and at every event of the plugin. What fails is asked again at the next event. */
function follow(
  event: "captureRequested" | "transcriptReady",
  ask: () => Promise<QuickCapture | undefined>,
  show: Show,
): () => void {
  const loads = createLatest();
  let over = false;
  async function load() {
    const isLatest = loads.begin();
    try {
      const capture = await ask();
      if (isLatest() && !over) show(capture);
    } catch {
      // What was known stays.
    }
  }
  const subscription = QuickNoteCapture.addListener(event, load);
  subscription.then(load, load);
  return () => {
    over = true;
    subscription.then((handle) => handle.remove()).catch(() => {});
  };
}

/** Follows the capture that waits in the mobile shell, until the returned function is called. */
export const followPendingCapture = (show: Show) =>
  follow(
    "captureRequested",
    async () => {
      const { capture } = await QuickNoteCapture.getPendingCapture();
      return isValidQuickCapture(capture) && !isQuickCaptureHandled(capture.id) ? capture : undefined;
    },
    show,
  );

/** Follows the first transcript of a user that nobody has taken over yet. */
export const followTranscripts = (userId: number, show: Show) =>
  follow(
    "transcriptReady",
    async () => {
      const { transcripts } = await QuickNoteCapture.getPendingTranscripts({ ownerId: userId });
      return transcripts
        .filter(({ ownerId, text }) => ownerId === userId && text.trim())
        .map(
          ({ recognitionId }): QuickCapture => ({
            id: `transcript:${recognitionId}`,
            mode: "text",
            ownerId: userId,
          }),
        )
        .find(({ id }) => !isQuickCaptureHandled(id));
    },
    show,
  );
