import { nativePlugins, type PluginListenerHandle } from ".";

/** Something that the user asked to jot down outside the client, such as from the phone's home screen. */
export interface QuickCapture {
  id: string;
  mode: "voice" | "text";
  /** Whose transcript it is; a capture without one belongs to whoever is signed in. */
  ownerId?: number;
}

/** Words that the phone has recognised. */
export interface QuickCaptureTranscript {
  ownerId: number;
  recognitionId: string;
  text: string;
}

type Recognition = Pick<QuickCaptureTranscript, "ownerId" | "recognitionId">;

interface QuickNoteCapturePlugin {
  getPendingCapture(): Promise<{ capture?: unknown }>;
  getPendingTranscripts(owner: { ownerId: number }): Promise<{ transcripts: QuickCaptureTranscript[] }>;
  acknowledgeCapture(capture: { id: string }): Promise<unknown>;
  acknowledgeTranscript(recognition: Recognition): Promise<unknown>;
  /** Fails with a `code`: "UNAVAILABLE", "UNIMPLEMENTED", "BUSY" or another. */
  recognize(recognition: Recognition): Promise<{ cancelled?: boolean; text?: string }>;
  addListener(
    event: "captureRequested" | "transcriptReady",
    callback: () => void,
  ): Promise<PluginListenerHandle>;
}

const PLUGIN = "QuickNoteCapture";
const CAPTURE_HANDLED = "brenlow:quick-note-capture-handled";
const REMEMBERED = 200;

export const QuickNoteCapture = nativePlugins.register<QuickNoteCapturePlugin>(PLUGIN);
export const isQuickCaptureAvailable = () => nativePlugins.isAvailable(PLUGIN);

const handledCaptureIds = new Set<string>();

export const isQuickCaptureHandled = (id: string) => handledCaptureIds.has(id);

/** Takes a capture over. False when that has happened before. */
export function markQuickCaptureHandled(id: string): boolean {
  if (handledCaptureIds.has(id)) return false;
  handledCaptureIds.add(id);
  const [oldest] = handledCaptureIds;
  if (handledCaptureIds.size > REMEMBERED && oldest !== undefined) handledCaptureIds.delete(oldest);
  window.dispatchEvent(new CustomEvent(CAPTURE_HANDLED, { detail: id }));
  return true;
}

/** Calls back with the id of each capture that is taken over, until the returned function is called. */
export function onQuickCaptureHandled(callback: (id: string) => void): () => void {
  const listener = (event: Event) => callback((event as CustomEvent<string>).detail);
  window.addEventListener(CAPTURE_HANDLED, listener);
  return () => window.removeEventListener(CAPTURE_HANDLED, listener);
}

export function isValidQuickCapture(value: unknown): value is QuickCapture {
  const { id, mode } = (value ?? {}) as Partial<QuickCapture>;
  return typeof id === "string" && id.length > 0 && id.length <= 200 && (mode === "voice" || mode === "text");
}

/** Adds captured words to a draft on a line of their own. */
export function appendCapturedText(existing: string, text: string): string {
  const added = text.trim();
  if (!added) return existing;
  return existing && !existing.endsWith("\n") ? `${existing}\n${added}` : existing + added;
}
