import { createContext } from "react";

/** The place in the header for the list's tools; null outside the frame and until the header stands. */
export const MailToolbarSlotContext = createContext<HTMLElement | null>(null);
