export { createKeeper } from "./createKeeper";
export { createSaver, type SaveWork } from "./createSaver";
export { fingerprint } from "./fingerprint";
export {
  guardLeaving,
  guardUnload,
  hasUnsavedWork,
  onPageHidden,
  useFormGuard,
  useUnloadGuard,
} from "./leaving";
export { sendLater, sendWhenOnline } from "./sendWhenOnline";
export { useWhenGone } from "./useWhenGone";
