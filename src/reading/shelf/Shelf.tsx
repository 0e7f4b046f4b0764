/*
 * Draws the shelf: a choice of groups, status filters, and the matching books in pages. The
 * workspace is split into sections, the store's group picks one, and search text and filter narrow
 * its books. The section, filter and search together name the list, and that name ties the pages
 * and the remembered scroll position to what was on screen.
 */
import type { ReadingWorkspaceState } from "common/reading";
import { ArrowUpRight } from "lucide-react";
import { useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from "react";
import { buttonLook, ChoiceField, classes, OutsideLink, Paged } from "@/core/ui";
import { Choices, QuietLine } from "../pieces";
import { WEREAD_HOME } from "../rules/links";
import { emptyShelfText, type ReadingFilter, shelfSections, shownBooks } from "../rules/shelf";
import { useReading, useReadingStore } from "../state/context";
import { ReadingBookCard } from "./ReadingBookCard";

const STATES = [
  { value: "all", text: "全部" },
  { value: "reading", text: "在读" },
  { value: "finished", text: "已读" },
] as const;
/**
 * Here "all" is the neutral entry, shown whenever the filter is one of STATES instead.
 */
const MORE_FILTERS: { value: ReadingFilter; label: string }[] = [
  { value: "all", label: "更多筛选" },
  { value: "history", label: "历史笔记" },
  { value: "planned", label: "本地待读" },
  { value: "audio", label: "听书" },
];

/** After a book the list stands where it was left. */
function useShelfPlace(list: string) {
  const { getState, setState } = useReadingStore();
  const shelf = useRef<HTMLDivElement>(null);
  // Read once, on mounting, so a place stored later does not move a shelf that is already on
  // screen.
  const [left] = useState(() => getState().shelfPlace);
  // A place left in another list is ignored, since its height and count would mean nothing here.
  const place = left?.list === list ? left : undefined;

  const takeUp = useEffectEvent((scroller: Element) => {
    if (place) scroller.scrollTop = place.top;
  });
  // An effect event sees the list of the latest render. The effect below is set up only once, and
  // a plain closure would store the list of the first render.
  const leave = useEffectEvent((shelf: Element, scroller: Element) => {
    const { selectedBook, readerBook } = getState();
    // The place is stored only if the shelf goes away because a book was opened, not on a mere
    // change of tab.
    if (!selectedBook && !readerBook) return;
    const drawn = shelf.querySelectorAll("article").length;
    setState({ shelfPlace: { list, drawn, top: scroller.scrollTop } });
  });
  // A layout effect sets the scroll position before the browser paints. Its cleanup also runs
  // before the shelf is taken out of the page, while the cards can still be counted and scrollTop
  // read.
  useLayoutEffect(() => {
    // Kept in a variable because the ref may already be empty when the cleanup runs.
    const element = shelf.current;
    const scroller = element?.closest("[data-scroller]");
    if (!element || !scroller) return;
    takeUp(scroller);
    return () => leave(element, scroller);
  }, []);
  return { shelf, drawn: place?.drawn };
}

export function Shelf({ workspace }: { workspace: ReadingWorkspaceState }) {
  const { narrow, setState } = useReadingStore();
  const searchText = useReading((state) => state.searchText);
  const filter = useReading((state) => state.filter);
  const shelfGroup = useReading((state) => state.shelfGroup);
  const sections = useMemo(() => shelfSections(workspace), [workspace]);
  // The stored group may be gone after a sync; the shelf then falls back to the section of all
  // books.
  const section = sections.find(({ key }) => key === shelfGroup) ?? sections[0];
  const books = shownBooks(section.books, searchText, filter);
  const isMore = filter !== "all" && MORE_FILTERS.some(({ value }) => value === filter);
  const isNarrowed = searchText !== "" || filter !== "all";
  const collections = workspace.article_collection ? 1 : 0;
  // The article collection counts as one entry, and only among all books without search or filter,
  // since neither can apply to it.
  const shownCollections = section.key === "all" && !isNarrowed ? collections : 0;

  // Also serves as the key of Paged, so any change of group, filter or search starts the paging
  // afresh.
  const list = `${section.key} ${filter} ${searchText}`;
  const { shelf, drawn } = useShelfPlace(list);

  // Counts come from the whole sections, so they stay the same while searching or filtering.
  const groups = sections.map(({ key, name, books }) => ({
    value: key,
    text: name,
    count: books.length + (key === "all" ? collections : 0),
    label: key === "all" || key === "ungrouped" ? undefined : `分组：${name}`,
  }));

  return (
    <div ref={shelf} className="flex flex-col gap-3">
      <Choices
        look="line"
        label="书架分组"
        options={groups}
        value={section.key}
        onChange={(shelfGroup) => setState({ shelfGroup })}
      />
      <div className="flex flex-wrap items-center gap-1">
        <Choices label="阅读状态" options={STATES} value={filter} onChange={(filter) => narrow({ filter })} />
        <ChoiceField
          label="更多书架筛选"
          options={MORE_FILTERS}
          value={isMore ? filter : "all"}
          onChange={(filter) => narrow({ filter })}
          className={classes("text-sm", isMore ? "text-accent" : "text-muted")}
        />
        <p className="ml-auto flex gap-2 text-faint text-xs">
          <span className="max-md:sr-only">{section.name}</span>
          <span>{books.length + shownCollections} 个条目</span>
        </p>
      </div>
      {books.length + shownCollections === 0 && (
        <QuietLine>{emptyShelfText(section, isNarrowed, workspace.connection.connected)}</QuietLine>
      )}
      <Paged key={list} items={books} drawn={drawn}>
        {(shown) => (
          <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,19rem),1fr))] gap-3">
            {shownCollections > 0 && <ArticleCollection />}
            {shown.map((book) => (
              <ReadingBookCard key={book.id} book={book} />
            ))}
          </div>
        )}
      </Paged>
    </div>
  );
}

const ArticleCollection = () => (
  <article className="flex flex-col items-start gap-1 rounded-lg border border-line p-3">
    <h2 className="font-medium">文章收藏</h2>
    <p className="flex-1 text-muted text-sm">
      微信读书中的文章收藏入口。文章全文和收藏清单需在微信读书中查看。
    </p>
    <OutsideLink href={WEREAD_HOME} className={buttonLook("plain", "sm")}>
      打开微信读书 <ArrowUpRight size={14} />
    </OutsideLink>
  </article>
);
