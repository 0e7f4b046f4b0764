import { type QuickCaptureTranscript, QuickNoteCapture } from "@/core/host/quick-capture";
import type { ToastContext } from "@/core/ui";

interface Taker {
  ownerId: number;
  /** False for a transcript that was there before. */
  apply(transcript: QuickCaptureTranscript): boolean;
  toast: Pick<ToastContext, "info" | "error">;
}

/** Fetches what the phone has recognised, now and whenever there is more, until it is stopped. */
export function takeTranscripts({ ownerId, apply, toast }: Taker) {
  let isOver = false;
  let isWanted = false;
  let running: Promise<void> | undefined;

  async function takeWaiting() {
    try {
      const { transcripts } = await QuickNoteCapture.getPendingTranscripts({ ownerId });
      for (const transcript of transcripts) {
        if (isOver) return;
        const { recognitionId, text } = transcript;
        if (transcript.ownerId !== ownerId || typeof recognitionId !== "string" || !text.trim()) continue;
        const isNew = apply(transcript);
        await QuickNoteCapture.acknowledgeTranscript({ recognitionId, ownerId });
        if (isNew && !isOver) toast.info("语音已加入草稿，确认后点“记录”保存");
      }
    } catch {
      if (!isOver) toast.error("语音文字尚未完成同步，已保留在手机中；重新打开随手记可继续恢复");
    }
  }

  async function takeWhileWanted() {
    while (isWanted && !isOver) {
      isWanted = false;
      await takeWaiting();
    }
    running = undefined;
  }

  /** Asked for while it runs, it looks once more afterwards. */
  function take(): Promise<void> {
    isWanted = true;
    running ??= takeWhileWanted();
    return running;
  }

  const subscription = QuickNoteCapture.addListener("transcriptReady", take);
  subscription.then(take, take);

  return {
    take,
    stop() {
      isOver = true;
      subscription.then((handle) => handle.remove()).catch(() => {});
    },
  };
}
