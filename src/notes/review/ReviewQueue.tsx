/*
 * Steps through the review queue, showing one note with a progress bar and buttons for the
 * previous and next one. The queue and the position both come from the store; the buttons change
 * only the position.
 */
import { ChevronLeft, ChevronRight, Coffee } from "lucide-react";
import { Button, classes, EmptyState } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { formatNoteTime } from "../stream/note-facts";
import { OpenableNote } from "../stream/OpenableNote";

/** The notes of the review, one at a time. */
export function ReviewQueue() {
  const store = useNotesStore();
  const queue = useNotes((state) => state.review.queue);
  const index = useNotes((state) => state.reviewIndex);
  // While the view loads or after it failed, an empty queue says nothing yet, so the hint about no
  // notes is held back and nothing is drawn.
  const isKnown = useNotes((state) => !state.viewLoading && !state.viewError);
  // Undefined for an empty queue, and also when the position lies past the end of a shorter one.
  const note = queue[index];
  if (!note)
    return (
      isKnown && (
        <EmptyState icon={<Coffee size={28} strokeWidth={1.5} />} title="暂无可回顾笔记">
          换一个标签，或把时间范围放宽一些。
        </EmptyState>
      )
    );
  // Does not check the range itself; the disabled buttons do. With 4 notes the position runs from
  // 0 to 3, shown as 1/4 to 4/4.
  const step = (by: number) => store.setState({ reviewIndex: index + by });
  return (
    <section aria-label="回顾队列" className="mt-7">
      <div aria-hidden className="flex gap-1">
        {queue.map(({ id }, place) => (
          <span
            key={id}
            className={classes(
              "h-0.5 flex-1 rounded-full transition-colors",
              place <= index ? "bg-accent" : "bg-line-strong",
            )}
          />
        ))}
      </div>
      <div className="mt-2 flex flex-wrap items-center gap-x-1">
        <p className="mr-auto text-faint text-xs tabular-nums">
          回顾队列 · {formatNoteTime(note.created_at)} · {index + 1}/{queue.length}
        </p>
        <Button
          kind="quiet"
          size="sm"
          icon={<ChevronLeft size={14} />}
          disabled={index === 0}
          onClick={() => step(-1)}
        >
          上一条
        </Button>
        <Button kind="quiet" size="sm" disabled={index === queue.length - 1} onClick={() => step(1)}>
          下一条
          <ChevronRight size={14} />
        </Button>
      </div>
      <OpenableNote key={note.id} note={note} className="py-3" />
    </section>
  );
}
