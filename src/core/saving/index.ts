export { createSaver, type SaveWork } from "./createSaver";
export { guardUnload, onPageHidden, useUnloadGuard } from "./leaving";
