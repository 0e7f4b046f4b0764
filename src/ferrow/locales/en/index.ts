/*
 * Holds the English texts as one nested object, which is both a bundle to read from and the model
 * for the others. Its shape gives MessageKey its dotted paths and tells a translation which
 * entries it may have, and translate looks here for an entry that the chosen bundle lacks.
 */
import { MESSAGE_FORMAT } from "../bundle";
import { common } from "./common";
import { pages } from "./pages";

/**
 * Renaming or removing an entry changes the allowed keys of messages and textsUnder, while a key
 * computed for translate is only looked up at run time.
 */
export const english = {
  $schema: MESSAGE_FORMAT,
  common,
  navigation: {
    sidebar: {
      inbox: "Inbox",
      unifiedInbox: "All Inboxes",
      drafts: "Drafts",
      sent: "Sent",
      spam: "Spam",
      archive: "Archive",
      bin: "Bin",
      livesupport: "Live Support",
      feedback: "Feedback",
      settings: "Settings",
      voice: "Voice Assistant",
      snoozed: "Snoozed",
    },
    settings: {
      general: "General",
      connections: "Connections",
      security: "Security",
      appearance: "Appearance",
      signatures: "Signatures",
      shortcuts: "Shortcuts",
      labels: "Labels",
      categories: "Categories",
      dangerZone: "Danger Zone",
      deleteAccount: "Delete Account",
      privacy: "Privacy",
      ai: "AI",
    },
  },
  pages,
  errorMessages: {
    required_scopes_missing:
      "We're missing the permissions needed to craft your full experience. Please sign in again and allow the requested access.",
    early_access_required: "Early access is required to log in",
    unauthorized: "Ferrow could not load your data from the 3rd party provider. Please try again.",
  },
};
