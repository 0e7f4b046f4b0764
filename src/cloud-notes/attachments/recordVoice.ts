const WEBM = "audio/webm";

const recordingName = (moment: Date) => `录音-${moment.toISOString().replace(/[:.]/g, "-")}.webm`;

const release = (microphone: MediaStream) => {
  for (const track of microphone.getTracks()) track.stop();
};

/** Records until the function that it gives is called or the microphone goes away. Rejects when it cannot begin. */
export async function recordVoice(isWanted: () => boolean, onEnd: (recording: File) => void) {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: true });
  try {
    // The browser's question may have been open for long.
    if (!isWanted()) throw new Error("No longer wanted");
    const recorder = new MediaRecorder(
      microphone,
      MediaRecorder.isTypeSupported(WEBM) ? { mimeType: WEBM } : {},
    );
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => data.size > 0 && chunks.push(data);
    recorder.onstop = () => {
      release(microphone);
      const type = recorder.mimeType || chunks[0]?.type || WEBM;
      onEnd(new File(chunks, recordingName(new Date()), { type }));
    };
    recorder.start();
    return () => {
      if (recorder.state !== "inactive") recorder.stop();
    };
  } catch (error) {
    release(microphone);
    throw error;
  }
}
