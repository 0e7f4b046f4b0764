/*
 * Lets the user tie the record in the editor to a WeRead book, or undo that tie. What shows
 * depends on the plan's connection: null gives a notice with a retry, an account that is not
 * connected gives a link to the connecting page, and a connected one gives either the linked book
 * or a search row with its results. The search row and the result list pass nothing to each other:
 * query, candidates and the busy flag lie in the editor store, where one starts the requests and
 * the other reads the answers.
 */
import { Sparkles } from "lucide-react";
import { Link } from "react-router";
import { Badge, Button, buttonLook, Notice } from "@/core/ui";
import { CONNECT_PATH } from "../../rules/links";
import { isLongEnough, shelfSuggestions, weReadProgressText } from "../../rules/year";
import { useReadingStore } from "../../state/context";
import { BookRow } from "../BookRow";
import { useEditor, useEditorStore, usePlan, usePlanStore } from "../state/context";
import { LinkedBook } from "./LinkedBook";
import { FoldedSection, QueryField } from "./section-pieces";

export function WeReadSection() {
  // When this gives false, the link's click is prevented and the router stays on the page.
  const { mayLeave } = useReadingStore();
  // Called through an arrow below, because its first parameter is the message to show and a click
  // event would take that place.
  const { unlinkBook } = useEditorStore();
  const { reload } = usePlanStore();
  const connection = usePlan((state) => state.connection);
  const book = useEditor((state) => state.linkedBook);
  const message = useEditor((state) => state.message);

  return (
    <FoldedSection summary={book ? `已关联微信读书 · ${book.progress}%` : "关联微信读书"}>
      <div className="flex items-start justify-between gap-2">
        <div>
          <h3 className="flex items-center gap-2 text-sm">
            关联微信读书 <Badge tone="accent">自动匹配</Badge>
          </h3>
          <p className="mt-1 text-faint text-xs">优先匹配完整书架；书架没有时，可搜索微信读书全部书库。</p>
        </div>
        {book && (
          <Button kind="quiet" size="sm" onClick={() => unlinkBook()}>
            取消关联
          </Button>
        )}
      </div>
      {connection?.connected ? (
        <>
          {book ? <LinkedBook book={book} /> : <BookFinder />}
          <p role="status" className="text-muted text-sm empty:hidden">
            {message}
          </p>
          {!book && <FoundBooks />}
        </>
      ) : !connection ? (
        <Notice tone="danger" onRetry={reload}>
          微信读书的连接状态加载失败
        </Notice>
      ) : (
        <div className="flex flex-wrap items-center justify-between gap-2 text-muted text-sm">
          连接微信读书后，才能自动匹配书架、书城和阅读进度。
          <Link
            to={CONNECT_PATH}
            onClick={(event) => mayLeave() || event.preventDefault()}
            className={buttonLook()}
          >
            去连接微信读书
          </Link>
        </div>
      )}
    </FoldedSection>
  );
}

function BookFinder() {
  const { setState, autoMatchWeRead, searchWeReadLibrary } = useEditorStore();
  // Stands in for an empty query: with "甲书" as title and nothing typed here, the placeholder shows
  // "甲书" and the library search looks for it. The automatic match goes by the title alone, so its
  // button ignores the query.
  const title = useEditor((state) => state.form.title);
  const query = useEditor((state) => state.weReadQuery);
  // Enter in the field is not held back by this flag or by the length check on the button; the
  // store's search makes both checks itself.
  const isBusy = useEditor((state) => state.isWeReadBusy);

  return (
    <div className="flex gap-2 max-md:flex-wrap">
      <QueryField
        aria-label="搜索微信读书"
        placeholder={title || "输入书名或作者"}
        value={query}
        onChange={({ target }) => setState({ weReadQuery: target.value })}
        onEnter={searchWeReadLibrary}
      />
      <Button
        icon={<Sparkles size={14} />}
        busy={isBusy}
        disabled={!isLongEnough(title)}
        onClick={() => autoMatchWeRead()}
      >
        自动匹配
      </Button>
      <Button disabled={isBusy || !isLongEnough(query || title)} onClick={searchWeReadLibrary}>
        搜全部书库
      </Button>
    </div>
  );
}

function FoundBooks() {
  const { linkBook, linkWeReadCandidate } = useEditorStore();
  const candidates = useEditor((state) => state.candidates);
  // Holds back the search results only. A shelf suggestion can be chosen during a request, since
  // linkBook drops the question on its way.
  const isBusy = useEditor((state) => state.isWeReadBusy);
  const query = useEditor((state) => state.weReadQuery);
  const books = usePlan((state) => state.books);
  // Search results push the shelf suggestions aside, so at most one of the two lists has rows and
  // one label fits both. A candidate's rating is divided by 20 for show: 86 becomes 4.3.
  const suggestions = candidates.length > 0 ? [] : shelfSuggestions(books, query);
  // Stands below the hooks, which have to run in the same order on each render.
  if (candidates.length + suggestions.length === 0) return null;
  const label = candidates.length > 0 ? "微信读书搜索结果" : "我的微信读书书架";

  return (
    <div>
      <h4 className="py-1 text-faint text-xs">{label}</h4>
      <ul aria-label={label} className="-mx-2">
        {candidates.map((candidate) => (
          <BookRow
            key={candidate.external_id}
            title={candidate.title}
            cover={candidate.cover}
            facts={[
              candidate.author || "作者未记录",
              candidate.on_shelf ? "已在书架" : "微信读书书城",
              candidate.rating > 0 && `${(candidate.rating / 20).toFixed(1)} 分`,
              candidate.soldout && "已下架",
            ]}
            disabled={isBusy || candidate.soldout}
            onClick={() => linkWeReadCandidate(candidate)}
          />
        ))}
        {suggestions.map((book) => (
          <BookRow
            key={book.id}
            title={book.title}
            cover={book.cover}
            facts={[book.author || "作者未记录", weReadProgressText(book, "已读 ")]}
            onClick={() => linkBook(book, "已关联书架中的书")}
          />
        ))}
      </ul>
    </div>
  );
}
