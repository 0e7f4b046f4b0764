export const ANNIVERSARIES_CHANGED = "brenlow:anniversaries-changed";

/** Has the reminder cards look again at once. */
export const notifyAnniversariesChanged = () => window.dispatchEvent(new Event(ANNIVERSARIES_CHANGED));
