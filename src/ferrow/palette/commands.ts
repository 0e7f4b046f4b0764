/*
 * Builds the groups of commands that the palette offers. A command either switches the palette to
 * another view, applies a ready-made filter, or closes the palette and then acts on the app. The
 * places to go to come from the navigation config, and depend on the current path.
 */
import { subDays } from "date-fns";
import {
  Bookmark,
  CalendarDays,
  CircleHelp,
  ListFilter,
  type LucideIcon,
  MailOpen,
  Paperclip,
  Search,
  SlidersHorizontal,
  SquarePen,
  Star,
} from "lucide-react";
import { isComposeOpen, openCompose } from "../core/address";
import { navigationConfig } from "../core/navigation";
import { closePalette, type PaletteView, showView } from "./palette-state";
import { searchDay } from "./search-filters";
import { applyFilters } from "./searching";

interface PaletteCommand {
  title: string;
  icon: LucideIcon;
  run(): void;
}

/**
 * The palette stays open, as only its view changes.
 */
const viewCommand = (title: string, icon: LucideIcon, view: PaletteView) => ({
  title,
  icon,
  run: () => showView(view),
});

/**
 * A function rather than a constant, so that the seven days count from the day on which the
 * commands are built: on 15 March 2024 the last one gives after:2024/03/08. The ids are fixed,
 * unlike the timed ones of createFilter.
 */
const quickFilters = () => [
  {
    title: "Unread Emails",
    icon: MailOpen,
    id: "quick-unread",
    type: "status",
    value: "is:unread",
    display: "Unread",
  },
  {
    title: "Starred Emails",
    icon: Star,
    id: "quick-starred",
    type: "status",
    value: "is:starred",
    display: "Starred",
  },
  {
    title: "With Attachments",
    icon: Paperclip,
    id: "quick-attachment",
    type: "attachment",
    value: "has:attachment",
    display: "Has Attachment",
  },
  {
    title: "Last 7 Days",
    icon: CalendarDays,
    id: "quick-recent",
    type: "date",
    value: `after:${searchDay(subDays(new Date(), 7))}`,
    display: "Last 7 days",
  },
];

/**
 * Returns the handler instead of running it; the palette is closed before the action starts.
 */
const afterClosing = (action: () => void) => () => {
  closePalette();
  action();
};

export function buildPaletteCommandGroups(path: string, navigate: (path: string) => void) {
  // Flattens the sections of one navigation entry into commands. Disabled items are left out, and
  // a back button is offered only on a path under /settings, where there is something to go back
  // from.
  const places = (entry: keyof typeof navigationConfig) =>
    navigationConfig[entry].sections
      .flatMap(({ items }) => items)
      .filter(({ disabled, isBackButton }) => !disabled && (!isBackButton || path.startsWith("/settings")))
      .map(({ title, icon, url }) => ({ title, icon, run: afterClosing(() => navigate(url)) }));

  // For the quick filters, title and icon serve the command, and the rest is the filter itself.
  const search: PaletteCommand[] = [
    viewCommand("Search Emails", Search, "search"),
    viewCommand("Filter Emails", ListFilter, "filter"),
    viewCommand("Saved Searches", Bookmark, "savedSearches"),
    viewCommand("Filter Builder", SlidersHorizontal, "filterBuilder"),
    ...quickFilters().map(({ title, icon, ...filter }) => ({ title, icon, run: () => applyFilters(filter) })),
  ];
  // Asked when the command runs, not when it is built: a compose window already open is left as it
  // is.
  const compose = {
    title: "Compose Email",
    icon: SquarePen,
    run: afterClosing(() => isComposeOpen() || openCompose()),
  };
  return [
    { heading: "Search", commands: search },
    { heading: "Mail", commands: [compose, ...places("mail")] },
    { heading: "Settings", commands: places("settings") },
  ];
}

/**
 * Needs neither path nor navigate, so it is a constant outside the built groups.
 */
export const HELP_GROUP = {
  heading: "Help",
  commands: [viewCommand("Filter Syntax Help", CircleHelp, "help")],
};
