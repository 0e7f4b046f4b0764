/*
 * Heads the reading page with a title that follows the open book or else the tab, next to the sync
 * controls. The plain shelf gets a search field in place of the kicker and subtitle, and an open
 * book adds the way back. All of it is read from the reading store, so opening or closing a book
 * is enough to change the heading.
 */
import { ArrowLeft } from "lucide-react";
import { Link } from "react-router";
import { Button, buttonLook, PageHeaderAction, PageHeading, SearchInput } from "@/core/ui";
import { CONNECT_PATH } from "../rules/links";
import { useReading, useReadingStore } from "../state/context";
import { isActing } from "../state/state";
import { SyncControls } from "./SyncControls";

/**
 * The year tab is drawn without this heading unless a book is open, and then the book's title is
 * used. Its empty entry is there so that each tab has one.
 */
const HEADINGS = { shelf: "我的书架", notes: "摘录与想法", history: "读过的，留下了什么。", year: "" };

export function Heading() {
  const { closeBookDetail } = useReadingStore();
  const tab = useReading((state) => state.tab);
  const book = useReading((state) => state.selectedBook);
  const isDisabled = useReading(isActing);
  const isShelf = tab === "shelf" && !book;

  return (
    <header className="flex flex-wrap items-center gap-x-4 gap-y-2">
      <PageHeading kicker={!isShelf && "Brenlow / 阅读"} title={book ? book.title : HEADINGS[tab]}>
        {!isShelf && (book ? book.author : "阅读进度、划线与想法，连接在一起。")}
      </PageHeading>
      {isShelf && <ShelfTools />}
      <div className="flex items-center gap-2 empty:hidden">
        {book && (
          <Button icon={<ArrowLeft size={14} />} disabled={isDisabled} onClick={closeBookDetail}>
            返回读书
          </Button>
        )}
        <PageHeaderAction className="gap-1">
          <SyncControls />
        </PageHeaderAction>
      </div>
    </header>
  );
}

function ShelfTools() {
  const { narrow } = useReadingStore();
  const searchText = useReading((state) => state.searchText);
  // Compares with false because the value is undefined until the workspace is loaded. A plain
  // negation would offer the connection link during loading to readers who are already connected.
  const isUnconnected = useReading((state) => state.workspace?.connection.connected === false);
  return (
    <div className="@max-2xl:order-last flex @max-2xl:w-full items-center gap-2">
      <SearchInput
        label="搜索书架"
        placeholder="搜索书名或作者"
        value={searchText}
        onChange={(searchText) => narrow({ searchText })}
        className="@2xl:w-56 flex-auto"
      />
      {isUnconnected && (
        <Link to={CONNECT_PATH} aria-label="前往连接微信读书" className={buttonLook("primary")}>
          连接微信读书
        </Link>
      )}
    </div>
  );
}
