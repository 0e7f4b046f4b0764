/*
 * Lets the user search the WeRead shelf and take a book into the year record editor. The books and
 * the state of their loading come from the plan store, and the search text is kept here. Choosing
 * a row closes the dialog and opens the editor with that book.
 */
import { useState } from "react";
import { Button, LoadingState, MobileSheet, Notice, RowsInView, SearchInput } from "@/core/ui";
import { QuietLine } from "../pieces";
import { coverImageUrl } from "../rules/links";
import { shelfProgressText } from "../rules/shelf";
import { pickableBooks } from "../rules/year";
import { useSwitchTab } from "../state/address";
import { BOOK_ROW_HEIGHT, BookRow } from "./BookRow";
import { useEditorStore, usePlan, usePlanStore } from "./state/context";

export function ShelfPickerDialog({ onClose }: { onClose(): void }) {
  const { openBook } = useEditorStore();
  const switchTab = useSwitchTab();
  const { reload } = usePlanStore();
  const books = usePlan((state) => state.books);
  // Tells an empty shelf from one that could not be read: the first gets a quiet line, the second
  // a loading state or a notice with a retry.
  const isShelfKnown = usePlan((state) => state.isShelfKnown);
  const isLoading = usePlan((state) => state.isLoading);
  // Only changes the label of a row. A book that is already listed can still be clicked and goes
  // to the editor like the others.
  const listed = new Set(usePlan((state) => state.records).map(({ book_id }) => book_id));
  // Also the key of the row list, so each new text mounts the list afresh and no scroll state is
  // carried over from the previous results.
  const [searchText, setSearchText] = useState("");
  const found = pickableBooks(books, searchText);

  return (
    <MobileSheet
      title="从微信书架选择"
      closeLabel="关闭选书"
      onClose={onClose}
      focusInput
      bottomSheet
      desktopDialog
    >
      <div className="flex h-[min(30rem,60dvh)] flex-col gap-2">
        <SearchInput
          label="搜索微信书架"
          placeholder="搜索书名或作者"
          value={searchText}
          onChange={setSearchText}
        />
        {isShelfKnown && found.length === 0 && (
          <QuietLine>
            {books.length > 0 ? "没有找到匹配书籍" : "书架还没有书籍，先连接并同步微信读书。"}
          </QuietLine>
        )}
        {!isShelfKnown &&
          (isLoading ? (
            <LoadingState />
          ) : (
            <Notice tone="danger" onRetry={reload}>
              书架加载失败
            </Notice>
          ))}
        <RowsInView key={searchText} items={found} rowHeight={BOOK_ROW_HEIGHT} className="-mx-2 flex-1">
          {(book) => (
            <BookRow
              key={book.id}
              title={book.title}
              cover={coverImageUrl(book.cover)}
              coverText={book.title}
              facts={[book.author || "作者未记录", shelfProgressText(book)]}
              end={
                <span className={listed.has(book.id) ? "text-faint text-sm" : "text-accent text-sm"}>
                  {listed.has(book.id) ? "已在书单" : "选择"}
                </span>
              }
              onClick={() => {
                onClose();
                openBook(book, "已从微信书架带入书籍与阅读进度");
              }}
            />
          )}
        </RowsInView>
        <Button onClick={() => switchTab("shelf")}>查看完整书架</Button>
      </div>
    </MobileSheet>
  );
}
