import { newId } from "common/new-id";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { type Location, useLocation, useNavigate } from "react-router";
import {
  isQuickCaptureAvailable,
  markQuickCaptureHandled,
  type QuickCaptureTranscript,
  QuickNoteCapture,
} from "@/core/host/quick-capture";
import { useToast } from "@/core/ui";
import { takeTranscripts } from "./takeTranscripts";

interface QuickNoteCaptureInput {
  userId: number;
  /** The sign-in is confirmed, so what the phone holds for this user may be taken over. */
  sessionVerified: boolean;
  openComposer(focus: boolean): void;
  /** Adds a transcript to the draft; false when it is in there already. */
  applyTranscript(transcript: QuickCaptureTranscript): boolean;
}

const NO_RECOGNITION = "手机未提供可用的系统语音识别，请使用输入法上的麦克风记录";
const FAILURES: Record<string, string> = {
  UNAVAILABLE: NO_RECOGNITION,
  UNIMPLEMENTED: NO_RECOGNITION,
  BUSY: "上一条语音仍在识别，请稍候",
};

/**
 * Answers captures from the phone's home screen, which arrive as `capture` and `captureId` in the address, and takes
 * recognised speech into the draft. Gives true while the phone listens.
 */
export function useQuickNoteCapture(input: QuickNoteCaptureInput): boolean {
  const { userId, sessionVerified } = input;
  const toast = useToast();
  const location = useLocation();
  const navigate = useNavigate();
  const latest = useRef(input);
  const transcripts = useRef<ReturnType<typeof takeTranscripts>>(undefined);
  const answered = useRef<Location>(undefined);
  const [running, setRunning] = useState(0);

  useLayoutEffect(() => {
    latest.current = input;
  });

  useEffect(() => {
    if (!sessionVerified || !isQuickCaptureAvailable()) return;
    const taker = takeTranscripts({
      ownerId: userId,
      apply: (transcript) => latest.current.applyTranscript(transcript),
      toast,
    });
    transcripts.current = taker;
    return () => {
      transcripts.current = undefined;
      taker.stop();
    };
  }, [userId, sessionVerified, toast]);

  /** Gives what to tell the user. */
  async function recognize(recognitionId: string, taker: ReturnType<typeof takeTranscripts>) {
    try {
      const { cancelled, text } = await QuickNoteCapture.recognize({ recognitionId, ownerId: userId });
      if (cancelled) return undefined;
      if (!text?.trim()) return () => toast.info("没有识别到文字，可以重试或使用输入法麦克风");
      if (taker === transcripts.current) await taker.take();
      return undefined;
    } catch (error) {
      const known = FAILURES[(error as { code?: string }).code ?? ""];
      if (known) return () => toast.info(known);
      return () => toast.error("语音识别未完成，请重试或使用输入法麦克风；原有草稿已保留");
    }
  }

  async function listen(captureId: string) {
    const taker = transcripts.current;
    if (!taker) {
      latest.current.openComposer(true);
      toast.info("已打开语音记录草稿。网页预览请使用输入法麦克风；桌面小组件语音需在新版安卓 App 中使用。");
      return;
    }
    setRunning((count) => count + 1);
    const tell = await recognize(captureId, taker);
    setRunning((count) => count - 1);
    if (taker !== transcripts.current) return;
    tell?.();
    latest.current.openComposer(true);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another address or sign-in can ask for something
  useEffect(() => {
    const query = new URLSearchParams(location.search);
    const mode = query.get("capture");
    if (!sessionVerified || (mode !== "voice" && mode !== "text") || answered.current === location) return;
    answered.current = location;
    const captureId = query.get("captureId");
    const id = captureId || `web:${newId()}`;
    query.delete("capture");
    query.delete("captureId");
    navigate(
      { pathname: location.pathname, search: query.toString() },
      { replace: true, state: location.state },
    );
    if (!markQuickCaptureHandled(id)) return;
    if (captureId && isQuickCaptureAvailable()) {
      QuickNoteCapture.acknowledgeCapture({ id: captureId }).catch(() => {});
    }
    latest.current.openComposer(mode === "text");
    if (mode === "voice") listen(id);
  }, [location, sessionVerified]);

  return running > 0;
}
