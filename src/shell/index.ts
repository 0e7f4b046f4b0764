export { askAssistant, useAssistantPrompt } from "./assistant/prompt";
export {
  appendCapturedText,
  isQuickCaptureAvailable,
  markQuickCaptureHandled,
  type QuickCaptureTranscript,
  QuickNoteCapture,
} from "./capture/quickCapture";
export { PageHeaderAction } from "./phone/PageHeaderAction";
export { AndroidAppUpdates, isAndroidUpdatePluginAvailable } from "./updates/android/plugin";
export { assertNoUnsavedWork } from "./updates/unsavedWork";
export { VersionUpdateControl } from "./updates/VersionUpdateControl";
