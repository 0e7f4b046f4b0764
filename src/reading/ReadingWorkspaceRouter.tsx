/*
 * Builds the reading page for the signed-in user: a store for that user, then a frame that shows
 * either the reader or the sidebar with the main area. The store starts on the tab that the path
 * names, and the components below reach it through ReadingContext. The frame also ties the page to
 * the browser, with the address, the back gesture and the guards against leaving. MainArea picks
 * the view from the selected book, the tab and the loaded workspace.
 */
import { Suspense, useEffect } from "react";
import { useLocation } from "react-router";
import { useStartedStore } from "@/core/page-store";
import { guardLeaving, useUnloadGuard } from "@/core/saving";
import { useAuth } from "@/core/session";
import { LAYERS, LoadingState, later, useBackDismiss, useIsMobile } from "@/core/ui";
import { BookDetail } from "./book/BookDetail";
import { Heading } from "./frame/Heading";
import { ReadingSidebar, ReadingTools } from "./frame/navigation";
import { ConnectPanel, PageNotices } from "./frame/notices";
import { History } from "./history/History";
import { NotesTab } from "./notes/NotesTab";
import { SourceDialog } from "./notes/SourceDialog";
import { Reader } from "./reader/Reader";
import { readingTabFromPath } from "./rules/address";
import { Shelf } from "./shelf/Shelf";
import { useAddress } from "./state/address";
import { ReadingContext, useReading, useReadingStore } from "./state/context";
import { createReadingStore } from "./state/store";

/**
 * The code of the year tab is fetched when the tab is first shown, so its use needs a Suspense
 * around it.
 */
const YearTab = later(() => import("./year/YearTab"));

export default function ReadingWorkspaceRouter() {
  const { user } = useAuth();
  // The key remounts the workspace when the user changes, so the new user gets a store of their
  // own instead of the last one's books.
  return user && <ReadingWorkspace key={user.id} />;
}

function ReadingWorkspace() {
  const { pathname } = useLocation();
  const store = useStartedStore(({ toast }) => createReadingStore(readingTabFromPath(pathname), toast));
  return (
    <ReadingContext value={store}>
      <Frame />
    </ReadingContext>
  );
}

function Frame() {
  const isPhone = useIsMobile();
  const readerBook = useReading((state) => state.readerBook);
  // Another view starts at its top.
  const view = useReading((state) => state.selectedBook?.id ?? state.tab);
  // The reader counts as open in every case, a selected book only while hasOwnEntry is not set. On
  // phones this decides whether going back calls stepBack.
  const isBookOpen = useReading(
    (state) => !!state.readerBook || (!!state.selectedBook && !state.hasOwnEntry),
  );
  const { mayLeave, stepBack } = useReadingStore();
  useAddress();
  useBackDismiss(isPhone && isBookOpen, stepBack, LAYERS.pageMode.priority);
  useUnloadGuard(useReading((state) => state.yearPlanDirty));
  // The effect returns what guardLeaving returns, which React runs as the cleanup before the next
  // guard is set and on unmount.
  useEffect(() => guardLeaving("/reading", mayLeave), [mayLeave]);

  return (
    <div className="flex h-full max-md:flex-col">
      {readerBook ? (
        <Reader book={readerBook} />
      ) : (
        <>
          <ReadingSidebar />
          <div key={view} data-scroller className="@container min-h-0 min-w-0 flex-1 overflow-y-auto">
            <div className="mx-auto flex min-h-full max-w-6xl flex-col gap-4 px-6 pt-4 pb-8 max-md:px-4 max-md:pb-2">
              <MainArea />
              {isPhone && <ReadingTools />}
            </div>
          </div>
        </>
      )}
      <SourceDialog />
    </div>
  );
}

function MainArea() {
  const tab = useReading((state) => state.tab);
  const book = useReading((state) => state.selectedBook);
  const workspace = useReading((state) => state.workspace);
  const hasFailed = useReading((state) => state.pageError !== "");

  // Returns before the heading and the notices, so the year tab has to bring its own. A selected
  // book goes first and is drawn below even while the tab is "year".
  if (tab === "year" && !book) {
    return (
      <Suspense fallback={<LoadingState />}>
        <YearTab />
      </Suspense>
    );
  }

  function content() {
    // After a failure without a workspace this yields false, which React draws as nothing. The
    // loading text would otherwise stay beside the notices for good.
    if (!workspace) return !hasFailed && <LoadingState label="正在读取阅读档案…" />;
    if (book) return <BookDetail book={book} />;
    if (tab === "shelf") return <Shelf workspace={workspace} />;
    return tab === "notes" ? <NotesTab /> : <History />;
  }

  return (
    <>
      <Heading />
      <PageNotices />
      {workspace && !workspace.connection.connected && (book || tab !== "shelf") && (
        <ConnectPanel isCompact={workspace.books.length > 0} />
      )}
      {content()}
    </>
  );
}
