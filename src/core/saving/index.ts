export { createSaver, type SaveWork } from "./createSaver";
export { guardUnload, hasUnsavedWork, onPageHidden, useUnloadGuard } from "./leaving";
