/*
 * Takes a signed-in user to the notes page with a capture that waits in the mobile shell. Two
 * sources feed it, the pending capture and the user's first open transcript, and the pending one
 * goes first. The capture travels in the address; once it is reported as handled, both states drop
 * it and the other one gets its turn.
 */
import { useEffect, useRef, useState } from "react";
import { parsePath, useLocation, useNavigate } from "react-router";
import {
  isQuickCaptureAvailable,
  isQuickCaptureHandled,
  onQuickCaptureHandled,
  type QuickCapture,
} from "@/core/host/quick-capture";
import { useAuth } from "@/core/session";
import { followPendingCapture, followTranscripts } from "./waiting-captures";

export const QuickNoteCaptureListener = () => isQuickCaptureAvailable() && <Listener />;

/** Brings the user to the quick notes with what the phone has captured, once for each capture. */
function Listener() {
  const { user, loading, sessionVerified } = useAuth();
  // Stays undefined until the session is verified, which holds back both the transcripts and the
  // move to the notes.
  const userId = sessionVerified && !loading ? user?.id : undefined;
  const [pending, setPending] = useState<QuickCapture>();
  const [transcript, setTranscript] = useState<QuickCapture>();

  useEffect(() => followPendingCapture(setPending), []);
  useEffect(() => (userId === undefined ? undefined : followTranscripts(userId, setTranscript)), [userId]);
  useEffect(
    () =>
      onQuickCaptureHandled((handled) => {
        // Compares ids, so a newer capture that came in meanwhile is kept.
        const unlessHandled = (capture?: QuickCapture) => (capture?.id === handled ? undefined : capture);
        setPending(unlessHandled);
        setTranscript(unlessHandled);
      }),
    [],
  );

  // After a change of user the state can still hold the former user's transcript until the next
  // answer arrives.
  const ownTranscript = transcript?.ownerId === userId ? transcript : undefined;
  useHandOver(userId, pending ?? ownTranscript);
  return null;
}

function useHandOver(userId: number | undefined, capture: QuickCapture | undefined) {
  const { key } = useLocation();
  const navigate = useNavigate();
  const lastFrom = useRef("");

  useEffect(() => {
    if (userId === undefined || !capture || isQuickCaptureHandled(capture.id)) return;
    const address = new URLSearchParams({ capture: capture.mode, captureId: capture.id });
    // The router tells of a move a moment later than the address shows it.
    const { pathname, search } = parsePath(window.location.hash.slice(1));
    const query = new URLSearchParams(search);
    if (pathname === "/notes" && [...address].every(([name, value]) => query.get(name) === value)) return;
    // Stops a second move from the same history entry when the effect runs again, for instance
    // because the same capture was loaded as a new object. Another entry has another key, so a
    // capture still unhandled is handed over again from there.
    const from = `${capture.id}:${userId}:${key}`;
    if (from === lastFrom.current) return;
    lastFrom.current = from;
    navigate(`/notes?${address}`);
  }, [userId, capture, key, navigate]);
}
