import { StickyNote } from "lucide-react";
import { useRef, useState } from "react";
import { classes } from "@/core/ui/classes";
import { useThreadNotes } from "../../../core/data/thread";
import { deferred } from "../../../core/deferred";
import { messages } from "../../../locales";
import { ThreadActionButton } from "../ThreadActionButton";

const ThreadNotesPanel = deferred(async () => (await import("./ThreadNotesPanel")).ThreadNotesPanel);

/** Its panel hangs under the nearest positioned element. */
export function ThreadNotesButton({ threadId }: { threadId: string }) {
  const count = useThreadNotes(threadId).data?.notes.length ?? 0;
  // Undefined until the first opening, which brings the panel's code.
  const [isOpen, setIsOpen] = useState<boolean>();
  const button = useRef<HTMLButtonElement>(null);

  function close() {
    setIsOpen(false);
    button.current?.focus();
  }

  return (
    <>
      <ThreadActionButton
        ref={button}
        label={messages["common.notes.title"]()}
        hint={messages["common.notes.noteCount"]({ count })}
        aria-expanded={isOpen ?? false}
        className={classes("relative", count > 0 && "text-warning")}
        onPointerEnter={ThreadNotesPanel.prefetch}
        onClick={() => setIsOpen(!isOpen)}
      >
        <StickyNote />
        {count > 0 && (
          <span className="absolute top-0 right-0 min-w-3.5 rounded-full bg-warning px-1 text-[10px] text-page leading-3.5 max-md:top-1.5 max-md:right-1.5">
            {count}
          </span>
        )}
      </ThreadActionButton>
      {isOpen !== undefined && <ThreadNotesPanel threadId={threadId} isOpen={isOpen} onClose={close} />}
    </>
  );
}
