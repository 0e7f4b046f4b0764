import type { CloudNoteListResponse, CloudNoteOption, CloudNoteRelations } from "common/cloud-notes";
import { compareNames } from "common/collation";
import { searchedText, searchTerms, textAsRead } from "common/search";
import { cutText } from "common/text";
import type { Backend } from "../core/backend";
import { createNotebooks } from "./notebooks";
import { createCloudNotes } from "./notes";
import { byChapter, orderFor } from "./order";
import {
  createChangeCounter,
  oncePerState,
  type StoredCloudNote,
  SUMMARY_LENGTH,
  showCloudNote,
  showSummary,
  titleOf,
} from "./records";

export interface NoteFilter {
  search?: string;
  notebook?: string;
  tag?: string;
  marked?: boolean;
  trash?: boolean;
  sort?: string;
}

const MOST_OPTIONS = 50;
const MOST_RELATED = 8;

const lowerCased = oncePerState(({ title, content }) => ({
  title: title.toLowerCase(),
  content: searchedText(content),
}));

const linkedFrom = oncePerState(
  ({ content }) =>
    new Set([...content.matchAll(/\[\[note:(\d+)(?:\\?\||\]\])/g)].map(([, id]) => Number(id))),
);

/** A note beside its texts as a search reads them. */
interface Entry {
  note: StoredCloudNote;
  title: string;
  content: string;
}

/** What holds for an account until its next change. */
interface Worked {
  sidebar?: Omit<CloudNoteListResponse, "notes" | "total">;
  sorted: Map<ReturnType<typeof orderFor>, Entry[]>;
}
const workedOut = new WeakMap<object, Worked>();

function testFor(term: string): (entry: Entry) => boolean {
  if (/^is[:：]marked$/.test(term)) return ({ note }) => note.marked;
  const tag = /^tag[:：]#?(.+)/.exec(term)?.[1];
  if (tag) return ({ note }) => note.tags.some((name) => name.toLowerCase() === tag);
  return ({ title, content }) => title.includes(term) || content.includes(term);
}

/** The beginning of a note, or the place where it has a term. */
function passageWith(note: StoredCloudNote, term = "") {
  const found = lowerCased(note).content.indexOf(term);
  const isAsWritten = found < note.content.length;
  const text = isAsWritten ? note.content : textAsRead(note.content);
  const at = isAsWritten ? found : text.toLowerCase().indexOf(term);
  if (at + term.length <= SUMMARY_LENGTH) return cutText(text, SUMMARY_LENGTH);
  const rest = text.slice(Math.max(0, at - 20)).replace(/^\p{Surrogate}/u, "");
  return `…${cutText(rest, SUMMARY_LENGTH)}`;
}

/** The ways of looking through an account's cloud notes. */
export function createListing(backend: Backend) {
  const { notes, present, list } = createCloudNotes(backend);
  const notebooks = createNotebooks(backend);
  const { stamp } = createChangeCounter(backend);

  function workedFor(user: number) {
    const key = stamp(user);
    const worked: Worked = workedOut.get(key) ?? { sorted: new Map() };
    workedOut.set(key, worked);
    return worked;
  }

  function inOrder(user: number, order: ReturnType<typeof orderFor>): Entry[] {
    const { sorted } = workedFor(user);
    const entries =
      sorted.get(order) ?? [...notes.list(user)].sort(order).map((note) => ({ note, ...lowerCased(note) }));
    sorted.set(order, entries);
    return entries;
  }

  function matching(user: number, { search = "", notebook, tag, marked, trash, sort }: NoteFilter) {
    const tests = searchTerms(search).map(testFor);
    const found: StoredCloudNote[] = [];
    for (const entry of inOrder(user, orderFor(sort, Boolean(notebook)))) {
      const { note } = entry;
      const isInView =
        Boolean(note.deleted_at) === Boolean(trash) &&
        (!notebook || note.notebook === notebook) &&
        (!tag || note.tags.includes(tag)) &&
        (!marked || note.marked);
      if (isInView && tests.every((passes) => passes(entry))) found.push(note);
    }
    return found;
  }

  function countSidebar(user: number) {
    const all = present(user);
    const counts = new Map<string, number>();
    for (const { tags } of all) for (const name of tags) counts.set(name, (counts.get(name) ?? 0) + 1);
    return {
      ...notebooks.shelf(user),
      tags: [...counts]
        .map(([name, count]) => ({ name, count }))
        .sort((a, b) => compareNames(a.name, b.name)),
      marked_count: all.filter(({ marked }) => marked).length,
    };
  }

  return {
    matching,
    overview(user: number, filter: NoteFilter, summary: boolean, limit?: number): CloudNoteListResponse {
      const found = matching(user, filter);
      const worked = workedFor(user);
      worked.sidebar ??= countSidebar(user);
      return {
        notes: found.slice(0, limit).map(summary ? showSummary : showCloudNote),
        total: found.length,
        ...worked.sidebar,
      };
    },
    /** Without a search all of them, for the pickers that filter by themselves. */
    options(user: number, search: string): CloudNoteOption[] {
      const terms = searchTerms(search);
      // A title says more than a word somewhere in the text.
      const isInTitle = (note: StoredCloudNote) =>
        Number(terms.every((term) => lowerCased(note).title.includes(term)));
      const found = matching(user, { search }).sort((a, b) => isInTitle(b) - isInTitle(a));
      return found.slice(0, terms.length > 0 ? MOST_OPTIONS : undefined).map((note) => ({
        id: note.id,
        title: note.title,
        content: passageWith(note, terms[0]),
        notebook: note.notebook,
      }));
    },
    relations(user: number, note: StoredCloudNote): CloudNoteRelations {
      const others = list(user).filter(({ id }) => id !== note.id);
      const outgoing = [...linkedFrom(note)]
        .flatMap((id) => notes.get(user, id) ?? [])
        .filter(({ id, deleted_at }) => id !== note.id && !deleted_at);
      const inbound = others.filter((other) => linkedFrom(other).has(note.id));
      const linked = new Set([...outgoing, ...inbound]);
      const shared = ({ tags }: StoredCloudNote) => tags.filter((tag) => note.tags.includes(tag)).length;
      const related = others
        .filter((other) => shared(other) > 0 && !linked.has(other))
        .sort((a, b) => shared(b) - shared(a));
      return {
        outgoing: outgoing.map(showSummary),
        inbound: inbound.map(showSummary),
        related: related.slice(0, MOST_RELATED).map(showSummary),
      };
    },
    /** A notebook as one Markdown text, in the order of its chapters. */
    asMarkdown(user: number, notebook: string) {
      const chapters = present(user)
        .filter((note) => note.notebook === notebook)
        .sort(byChapter)
        .map((note) => `# ${titleOf(note).replace(/[\r\n]+/g, " ")}\n\n${note.content.trimEnd()}\n`);
      return { content: chapters.join("\n---\n\n"), count: chapters.length };
    },
  };
}
