/*
 * Lays out the scrolling middle column: a header, a place to write, and then the stream or the
 * view chosen instead. The store's view decides between them, and the width of the window decides
 * between the full composer and the prompt used on phones. The review and statistics panels are
 * loaded by dynamic import, while the trash list comes with this module.
 */
import { Suspense, useEffect, useRef } from "react";
import { later, Spinner, useIsMobile } from "@/core/ui";
import { ComposerPrompt } from "../composer/ComposerPrompt";
import { NoteComposer } from "../composer/NoteComposer";
import { PhoneFilters } from "../navigation/PhoneFilters";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { FailureLine } from "./FailureLine";
import { NoteStream } from "./NoteStream";
import { StreamHeader } from "./StreamHeader";
import { TrashList } from "./TrashList";

const DailyReviewPanel = later(() => import("../review/DailyReviewPanel"));
const NoteStatsPanel = later(() => import("../statistics/NoteStatsPanel"));

/** The middle of the page: the stream, or one of the other views. */
export function NotesColumn() {
  const isPhone = useIsMobile();
  const view = useNotes((state) => state.view);
  const isStream = view === "notes";
  // The column scrolls, not the page, so going back to the top has to address this element.
  const scroller = useRef<HTMLDivElement>(null);
  // Joined into one string because strings compare by value, whereas a new array would differ at
  // every call and scroll the column each time. The search is left out, so typing in it does not
  // move the column.
  const scope = useNotes(({ view, tagFilter, dailyDate }) => [view, tagFilter, dailyDate].join(" "));
  // biome-ignore lint/correctness/useExhaustiveDependencies: another selection begins at its top
  useEffect(() => {
    scroller.current?.scrollTo(0, 0);
  }, [scope]);

  return (
    <div ref={scroller} className="min-h-0 min-w-0 flex-1 overflow-y-auto">
      <div className="mx-auto max-w-[44rem] px-6 pt-6 pb-16 max-md:px-4 max-md:pt-3">
        <StreamHeader />
        {isPhone && <PhoneFilters />}
        {isPhone ? (
          isStream && <ComposerPrompt />
        ) : (
          // Hidden, not gone: images go on uploading.
          <div hidden={!isStream}>
            <NoteComposer />
          </div>
        )}
        {isStream ? <NoteStream /> : <OtherView />}
      </div>
    </div>
  );
}

/**
 * Draws the review, the statistics or the trash under one shared error and loading state. Neither
 * replaces the panel, so what it already shows stays visible during a reload or after a failure.
 * Suspense has no fallback: until a panel's code has arrived its place is empty.
 */
function OtherView() {
  const store = useNotesStore();
  const view = useNotes((state) => state.view);
  const error = useNotes((state) => state.viewError);
  const isLoading = useNotes((state) => state.viewLoading);
  return (
    <div className="relative">
      {error && <FailureLine message={error} onRetry={store.loadView} />}
      {isLoading && (
        // Beside the heading above, so that nothing moves when it comes and goes.
        <p
          role="status"
          className="absolute right-0 bottom-full flex h-12 items-center gap-2 text-muted text-sm"
        >
          <Spinner size={14} />
          正在加载…
        </p>
      )}
      <Suspense>
        {view === "review" && <DailyReviewPanel />}
        {view === "stats" && <NoteStatsPanel />}
      </Suspense>
      {view === "trash" && <TrashList />}
    </div>
  );
}
