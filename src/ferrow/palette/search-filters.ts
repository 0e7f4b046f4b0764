/*
 * Defines the filters that the palette offers and turns what the user enters into search terms. A
 * filter carries the term for the search in value and a readable form in display. The table below
 * drives the rest: it is searched by name and keyword, split by what a filter needs, and walked in
 * order by the filter builder.
 */
import { format } from "date-fns";
import {
  CalendarDays,
  CalendarRange,
  FileText,
  type LucideIcon,
  MailOpen,
  Paperclip,
  Star,
  Tag,
  User,
  Users,
} from "lucide-react";
import type { ActiveFilter } from "../core/search/stored-searches";

/**
 * Ignores case. A missing text counts as empty, and an empty part is contained in everything.
 */
export const contains = (text: string | undefined, part: string) =>
  (text ?? "").toLowerCase().includes(part.toLowerCase());

/**
 * The form that goes into search terms, in local time; shownDay is for the eye only.
 */
export const searchDay = (day: Date) => format(day, "yyyy/MM/dd");
const shownDay = (day: Date) => format(day, "MMM d, yyyy");

/**
 * The id carries the time of making. builderFilters makes several at once and therefore builds its
 * own ids.
 */
export const createFilter = (
  type: string,
  value: string,
  display: string,
  idStart = "filter",
): ActiveFilter => ({
  id: `${idStart}-${Date.now()}`,
  type,
  value,
  display,
});

/**
 * For "after" and 5 January 2024 the value is after:2024/01/05 and the display "After Jan 5,
 * 2024". The side is also the type.
 */
export const dayFilter = (side: "after" | "before", day: Date) =>
  createFilter(
    side,
    `${side}:${searchDay(day)}`,
    `${side === "after" ? "After" : "Before"} ${shownDay(day)}`,
  );

/**
 * One filter with two terms, so both ends are removed together. The display names the year at the
 * end only: "Jan 5 - Feb 1, 2024".
 */
export const rangeFilter = (start: Date, end: Date) =>
  createFilter(
    "dateRange",
    `after:${searchDay(start)} before:${searchDay(end)}`,
    `${format(start, "MMM d")} - ${shownDay(end)}`,
  );

/**
 * A subject is quoted so that one with blanks stays a single term: subject:"周 报", but from:ann.
 */
export const textTerm = (field: string, text: string) =>
  field === "subject" ? `subject:"${text}"` : `${field}:${text}`;

export interface FilterDefinition {
  id: string;
  name: string;
  keywords: string[];
  icon: LucideIcon;
  /** What it asks for before it can be applied. One that needs nothing has its search text as its id. */
  needs?: "text" | "after" | "before" | "between" | "label";
}

/**
 * The order counts: matches are listed in it, and builderFilters puts its terms in it.
 */
const searchFilters: FilterDefinition[] = [
  { id: "from", name: "From", keywords: ["sender", "from", "author", "sent by"], icon: User, needs: "text" },
  { id: "to", name: "To", keywords: ["recipient", "to", "receiver", "sent to"], icon: Users, needs: "text" },
  {
    id: "subject",
    name: "Subject",
    keywords: ["title", "subject", "about", "regarding"],
    icon: FileText,
    needs: "text",
  },
  {
    id: "has:attachment",
    name: "Has Attachment",
    keywords: ["attachment", "file", "document", "attached"],
    icon: Paperclip,
  },
  {
    id: "is:starred",
    name: "Is Starred",
    keywords: ["starred", "favorite", "important", "star"],
    icon: Star,
  },
  { id: "is:unread", name: "Is Unread", keywords: ["unread", "new", "unopened", "not read"], icon: MailOpen },
  {
    id: "after",
    name: "After Date",
    keywords: ["date", "after", "since", "newer than"],
    icon: CalendarDays,
    needs: "after",
  },
  {
    id: "before",
    name: "Before Date",
    keywords: ["date", "before", "until", "older than"],
    icon: CalendarDays,
    needs: "before",
  },
  {
    id: "between",
    name: "Date Range",
    keywords: ["between", "date range", "from to", "period"],
    icon: CalendarRange,
    needs: "between",
  },
  {
    id: "has:label",
    name: "Has Label",
    keywords: ["label", "tag", "category", "labeled"],
    icon: Tag,
    needs: "label",
  },
];

export const textFilters = searchFilters.filter(({ needs }) => needs === "text");
/**
 * These can be applied at once, their id being the whole search text.
 */
export const optionFilters = searchFilters.filter(({ needs }) => !needs);

/**
 * "date" finds After Date, Before Date and Date Range; an empty text finds them all.
 */
export const matchingFilters = (text: string) =>
  searchFilters.filter(({ name, keywords }) => [name, ...keywords].some((word) => contains(word, text)));

/**
 * "from" with "ann" gives from:ann, shown as "From: ann". One without needs keeps its id as value,
 * so is:unread with an empty text is shown as "Is Unread".
 */
export const filterOf = ({ id, name, needs }: FilterDefinition, text: string) =>
  createFilter(id, needs ? textTerm(id, text) : id, text ? `${name}: ${text}` : name);

/** By the id of a filter: a text, "true" for a ticked box, or a day as a date field gives it. */
export type FilterBuilderFields = Record<string, string>;

export function builderFilters(fields: FilterBuilderFields): ActiveFilter[] {
  // Goes by the table, not by the fields: before "2024-03-01" and a ticked is:unread give
  // is:unread first, then before:2024/03/01.
  const parts = searchFilters.flatMap(({ id, needs }) => {
    const entered = fields[id];
    // An unticked box is an empty text and drops out like a field never touched.
    if (!entered?.trim()) return [];
    // A day stays a text: as a date it could shift with the time zone.
    return needs ? textTerm(id, needs === "text" ? entered : entered.replaceAll("-", "/")) : id;
  });
  // The parts can share one millisecond, so the position is what keeps their ids apart.
  return parts.map((part, position) => ({
    id: `builder-${Date.now()}-${position}`,
    type: "custom",
    value: part,
    display: part,
  }));
}
