export { createKeeper } from "./createKeeper";
export { createSaver, type SaveWork } from "./createSaver";
export { fingerprint } from "./fingerprint";
export { guardUnload, hasUnsavedWork, onPageHidden, useUnloadGuard } from "./leaving";
