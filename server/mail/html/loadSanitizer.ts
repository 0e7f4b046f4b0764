/** Only where there is a mailbox: its libraries are slow to load, and most people connect none. */
export const loadSanitizer = async () => (await import("./sanitizeMail")).sanitizeMail;
