/*
 * Holds the navigation of the mail and settings areas as plain data, and checks return paths.
 * Every title is a finished string, built while the module loads, and the sections only group
 * items for whoever draws them. The settings list is written once and copied into the
 * configuration with a flag added. The return-path check shares nothing with these tables.
 */
import {
  Archive,
  ArrowLeft,
  Clock,
  FilePen,
  Inbox,
  Keyboard,
  Link2,
  Lock,
  type LucideIcon,
  Mails,
  OctagonAlert,
  Palette,
  Send,
  Settings,
  Signature,
  Sparkles,
  Tag,
  Trash2,
} from "lucide-react";
import { type MessageKey, messages } from "../locales";

export interface NavigationItem {
  id?: string;
  title: string;
  url: string;
  icon: LucideIcon;
  /** Only a hint: the keys are bound by the table of shortcuts. */
  shortcut?: string;
  isBackButton?: boolean;
  disabled?: boolean;
  isSettingsButton?: boolean;
  isSettingsPage?: boolean;
}

export interface NavigationSection {
  title: string;
  items: NavigationItem[];
}

/**
 * Calls the message at once, so a title keeps the wording it had when this module was first
 * loaded; a later change of language would not reach it.
 */
const text = (key: MessageKey) => messages[key]();

/**
 * These entries lack `isSettingsPage`; the copies made in `navigationConfig` carry it, the back
 * entry included. Change an entry here and the copy follows.
 */
const SETTINGS_ITEMS: NavigationItem[] = [
  { title: text("common.actions.back"), url: "/mail", icon: ArrowLeft, isBackButton: true },
  { title: text("navigation.settings.general"), url: "/settings/general", icon: Settings, shortcut: "g + s" },
  { title: text("navigation.settings.connections"), url: "/settings/connections", icon: Link2 },
  { title: text("navigation.settings.privacy"), url: "/settings/privacy", icon: Lock },
  { title: text("navigation.settings.appearance"), url: "/settings/appearance", icon: Palette },
  { title: text("navigation.settings.labels"), url: "/settings/labels", icon: Tag },
  { title: text("navigation.settings.ai"), url: "/settings/ai", icon: Sparkles },
  {
    title: text("navigation.settings.signatures"),
    url: "/settings/signatures",
    icon: Signature,
    disabled: true,
  },
  { title: text("navigation.settings.shortcuts"), url: "/settings/shortcuts", icon: Keyboard, shortcut: "?" },
];

/**
 * An `id` need not match the end of its `url`: "drafts" opens /mail/draft and "trash" opens
 * /mail/bin. Neither can be worked out from the other, so change them separately.
 */
export const navigationConfig: Record<"mail" | "settings", { path: string; sections: NavigationSection[] }> =
  {
    mail: {
      path: "/mail",
      sections: [
        {
          title: "邮箱",
          items: [
            { id: "unified", title: "全部邮箱", url: "/mail/unified", icon: Mails },
            { id: "inbox", title: "收件箱", url: "/mail/inbox", icon: Inbox, shortcut: "g + i" },
            {
              id: "drafts",
              title: text("navigation.sidebar.drafts"),
              url: "/mail/draft",
              icon: FilePen,
              shortcut: "g + d",
            },
            {
              id: "sent",
              title: text("navigation.sidebar.sent"),
              url: "/mail/sent",
              icon: Send,
              shortcut: "g + t",
            },
          ],
        },
        {
          title: "邮件管理",
          items: [
            {
              id: "archive",
              title: text("navigation.sidebar.archive"),
              url: "/mail/archive",
              icon: Archive,
              shortcut: "g + a",
            },
            {
              id: "snoozed",
              title: text("navigation.sidebar.snoozed"),
              url: "/mail/snoozed",
              icon: Clock,
              shortcut: "g + z",
            },
            { id: "spam", title: text("navigation.sidebar.spam"), url: "/mail/spam", icon: OctagonAlert },
            { id: "trash", title: text("navigation.sidebar.bin"), url: "/mail/bin", icon: Trash2 },
          ],
        },
      ],
    },
    settings: {
      path: "/settings",
      sections: [
        {
          title: text("navigation.sidebar.settings"),
          items: SETTINGS_ITEMS.map((item) => ({ ...item, isSettingsPage: true })),
        },
      ],
    },
  };

/**
 * Leads to the same address as the general settings entry, so the address alone cannot tell the
 * two apart; `isSettingsButton` marks this one.
 */
export const settingsFooterNavigation: NavigationSection[] = [
  {
    title: "",
    items: [
      {
        id: "settings",
        title: text("navigation.sidebar.settings"),
        url: "/settings/general",
        icon: Settings,
        isSettingsButton: true,
      },
    ],
  },
];

/** A path inside the mail client, for the router and never for a plain link. */
export function safeReturnPath(value: string | null | undefined) {
  try {
    // Null and undefined become the empty text, which has no leading slash and so ends as
    // undefined. An encoded "%2Fmail%2Finbox" is tested and returned as "/mail/inbox".
    const path = decodeURIComponent(value ?? "");
    return path.startsWith("/") && !path.startsWith("//") ? path : undefined;
  } catch {
    // `decodeURIComponent` throws on a broken escape such as a lone "%"; the caller then gets
    // undefined, as for any other refused value.
    return undefined;
  }
}
