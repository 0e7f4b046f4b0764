import type { CloudNoteOption } from "common/cloud-notes";
import type { EmailRow } from "common/mail";
import type { QuickNote } from "common/notes";
import type { ReadingBook, ReadingItem } from "common/reading";
import { bestMatches, searchScore } from "common/search";
import type { CalendarEvent, Todo } from "common/tasks";
import { cutText, onOneLine } from "common/text";
import { wordsOf } from "common/typed-markup";
import { api } from "@/core/api";
import type { GlobalSearchResult } from "./results";

type Source = (query: string) => Promise<GlobalSearchResult[]>;

type Describe<Entity> = (record: Entity, query: string) => GlobalSearchResult;

/** `ask` answers the best or newest first. */
const source =
  <Entity>(ask: (query: string) => Promise<Entity[]>, limit: number, describe: Describe<Entity>): Source =>
  async (query) =>
    (await ask(query)).slice(0, limit).map((record) => describe(record, query));

const startOf = new Intl.DateTimeFormat("zh-CN", {
  month: "numeric",
  day: "numeric",
  hour: "2-digit",
  minute: "2-digit",
});

const describeTodo = ({ id, title, description, due_date, due_time }: Todo, query: string) => ({
  key: `todo-${id}`,
  type: "todo" as const,
  title,
  meta: due_date ? `待办 · ${due_date}${due_time ? ` ${due_time}` : ""}` : "待办",
  path: "/todos",
  score: searchScore(title, description, query),
});

/** The beginning of a note without its marks. */
function plainTitle(content: string) {
  const plain = wordsOf(content).replace(/[#_`>\-\r\n]/g, " ");
  return cutText(plain.trim(), 80);
}

const describeNote = ({ id, content }: QuickNote, query: string) => ({
  key: `note-${id}`,
  type: "note" as const,
  title: plainTitle(content) || "空笔记",
  meta: "随手记",
  path: "/notes",
  score: searchScore(content, "随手记", query),
});

const describeCloudNote = ({ id, title, content, notebook }: CloudNoteOption, query: string) => ({
  key: `cloud-note-${id}`,
  type: "note" as const,
  title: title || "无标题",
  meta: `云笔记 · ${notebook}`,
  path: `/cloud-notes?note=${id}`,
  score: searchScore(title, content, query) + 5,
});

const describeEvent = ({ id, title, description, start_time }: CalendarEvent, query: string) => ({
  key: `event-${id}`,
  type: "event" as const,
  title,
  meta: `日程 · ${startOf.format(new Date(start_time))}`,
  path: "/calendar",
  score: searchScore(title, description, query),
});

const describeBook = ({ id, title, author, progress }: ReadingBook, query: string) => ({
  key: `reading-${id}`,
  type: "reading" as const,
  title,
  meta: `阅读 · ${author || "未知作者"} · ${progress}%`,
  path: "/reading",
  score: searchScore(title, author, query),
});

const describeExcerpt = (item: ReadingItem, query: string) => ({
  key: `reading-item-${item.id}`,
  type: "reading" as const,
  title: cutText(onOneLine(item.content), 100),
  meta: `阅读摘录 · ${item.book_title} · ${item.chapter_title}`,
  path: "/reading",
  score:
    searchScore(item.content, `${item.book_title} ${item.chapter_title} ${item.tags.join(" ")}`, query) + 5,
});

const describeMail = ({ id, subject, from_name, from_address }: EmailRow, query: string) => ({
  key: `mail-${id}`,
  type: "mail" as const,
  title: subject || "无主题邮件",
  meta: `邮件 · ${from_name || from_address || "未知发件人"}`,
  path: `/mail/email/${id}`,
  score: searchScore(subject, `${from_name ?? ""} ${from_address ?? ""}`, query),
});

/** The whole list is the same for every query, so it can come while the user still types. */
export const fetchEventsAhead = () => void api.calendarEvents.list().catch(() => {});

const bestEvents = async (query: string) => bestMatches(await api.calendarEvents.list(), query);

/** A common word stands in thousands of notes: only those that can be shown are fetched. */
const firstNotes = async (search: string) => (await api.notes.listPage({ search }, 0, 10)).items;

export const SOURCES: readonly Source[] = [
  source(api.todos.search, 12, describeTodo),
  source(firstNotes, 10, describeNote),
  source(api.cloudNotes.noteOptions, 10, describeCloudNote),
  source(bestEvents, 10, describeEvent),
  source((q) => api.reading.books({ q, status: "all" }), 8, describeBook),
  source((query) => api.reading.searchItems(query), 10, describeExcerpt),
  source((search) => api.mail.getEmails({ search, limit: "12" }), 10, describeMail),
];
