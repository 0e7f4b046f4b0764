/*
 * Stacks the parts of the daily review: the filters, one random note, notes of this day in earlier
 * years, and the queue. The parts share nothing through props; each reads its own piece of
 * `state.review` from the store. The random note and the earlier years disappear when they have
 * nothing to show, while the filters stay in place so that another selection can be made.
 */
import { cutText } from "common/text";
import { wordsOf } from "common/typed-markup";
import { Shuffle } from "lucide-react";
import { Button } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { formatNoteTime } from "../stream/note-facts";
import { OpenableNote } from "../stream/OpenableNote";
import { ReviewFilters } from "./ReviewFilters";
import { ReviewQueue } from "./ReviewQueue";

/**
 * Limits the rows, not the number in the heading: with 5 notes the heading says 5 and three rows
 * follow.
 */
const MOST_ON_THIS_DAY = 3;

/** Brings old notes back. */
export default function DailyReviewPanel() {
  return (
    <>
      <ReviewFilters />
      <RandomNote />
      <OnThisDay />
      <ReviewQueue />
    </>
  );
}

/**
 * The note is keyed by its id, so a newly drawn one mounts afresh and takes over no local state
 * from the one before. The button reloads the review as a whole, not this note alone.
 */
function RandomNote() {
  const store = useNotesStore();
  const note = useNotes((state) => state.review.random);
  if (!note) return null;
  return (
    <section aria-labelledby="random-note" className="mt-5 rounded-xl bg-panel px-5 pt-3 pb-5">
      <div className="mb-1 flex h-8 items-center gap-2 max-md:h-11">
        <h2 id="random-note" className="font-medium text-accent text-sm">
          随机回忆
        </h2>
        <time dateTime={note.created_at} className="text-faint text-xs tabular-nums">
          {formatNoteTime(note.created_at)}
        </time>
        <Button
          kind="quiet"
          size="sm"
          icon={<Shuffle size={14} />}
          onClick={store.reloadReview}
          className="-mr-2 ml-auto"
        >
          换一条
        </Button>
      </div>
      <OpenableNote key={note.id} note={note} className="line-clamp-4 max-h-[104px]" />
    </section>
  );
}

/**
 * Each row shows the words of the note without its markup, shortened with a limit of 100. A note
 * that yields no words gets the text 空记录, so the row never looks blank.
 */
function OnThisDay() {
  const store = useNotesStore();
  const notes = useNotes((state) => state.review.onThisDay);
  if (notes.length === 0) return null;
  return (
    <section aria-labelledby="on-this-day" className="mt-6">
      <h2 id="on-this-day" className="font-medium text-sm">
        往年今日 · {notes.length} 条
      </h2>
      <div className="mt-1">
        {notes.slice(0, MOST_ON_THIS_DAY).map((note) => (
          <button
            key={note.id}
            type="button"
            onClick={() => store.openNote(note)}
            className="-mx-2 flex w-[calc(100%+16px)] items-baseline gap-4 rounded-md px-2 py-1.5 text-left transition-colors hover:bg-hover max-md:block"
          >
            <span className="shrink-0 text-faint text-xs tabular-nums">
              {formatNoteTime(note.created_at)}
            </span>
            <span className="wrap-anywhere line-clamp-2 min-w-0">
              {cutText(wordsOf(note.content), 100) || "空记录"}
            </span>
          </button>
        ))}
      </div>
    </section>
  );
}
