/** On first use: its libraries are slow to load, and most people connect no mailbox. */
export const loadSanitizer = async () => (await import("./sanitizeMail")).sanitizeMail;
