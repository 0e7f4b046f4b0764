/*
 * Records speech and hands the finished file to `upload`. The phase goes from idle through asking
 * to recording. `recordVoice` gives back the function that stops, and its second callback returns
 * the phase to idle and delivers the file. Unmounting stops a running recording too.
 */
import { Mic, Square } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useUnloadGuard } from "@/core/saving";
import { Button } from "@/core/ui";
import { recordVoice } from "./recordVoice";

export function VoiceRecorderButton({ upload }: { upload(file: File): unknown }) {
  const [phase, setPhase] = useState<"idle" | "asking" | "recording">("idle");
  const stop = useRef<() => void>(undefined);
  const isShown = useRef(true);
  // A recording outlasts the render that began it, so the file goes to the newest `upload`, not
  // the one from the start.
  const latestUpload = useRef(upload);
  latestUpload.current = upload;
  const isRecording = phase === "recording";
  useUnloadGuard(isRecording);

  useEffect(() => {
    // Needed when React's Strict Mode runs the cleanup and then the effect again: the ref would
    // otherwise stay false.
    isShown.current = true;
    return () => {
      isShown.current = false;
      stop.current?.();
    };
  }, []);

  async function start() {
    // While asking, the button still leads here, so this keeps a second press from starting
    // another recording.
    if (phase !== "idle") return;
    setPhase("asking");
    try {
      stop.current = await recordVoice(
        () => isShown.current,
        (recording) => {
          setPhase("idle");
          latestUpload.current(recording);
        },
      );
      setPhase("recording");
    } catch {
      setPhase("idle");
    }
  }

  return (
    <Button
      kind={isRecording ? "danger" : "plain"}
      icon={isRecording ? <Square size={14} fill="currentColor" /> : <Mic size={16} />}
      onClick={isRecording ? () => stop.current?.() : start}
    >
      {isRecording ? "停止并保存录音" : "录制语音"}
    </Button>
  );
}
