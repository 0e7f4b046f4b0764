const isMac = process.platform === "darwin";

/** On macOS Home and End scroll the page and leave the cursor where it is. */
export const LINE_START = isMac ? "Meta+ArrowLeft" : "Home";
export const LINE_END = isMac ? "Meta+ArrowRight" : "End";

/** In a note editor Tab moves the focus after these keys. */
export const RELEASE_TAB = isMac ? "Shift+Alt+KeyM" : "Control+m";
