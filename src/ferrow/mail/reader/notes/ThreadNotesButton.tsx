/*
 * A button with the number of a thread's notes that opens and closes their panel. Whether it is
 * open is the parent's state; kept here is only whether it has ever been open. From then on the
 * panel stays mounted and is told by isOpen when to show, which preserves its state while closed.
 */
import { StickyNote } from "lucide-react";
import { useRef, useState } from "react";
import { classes } from "@/core/ui/classes";
import { useThreadNotes } from "../../../core/data/thread";
import { deferred } from "../../../core/deferred";
import { messages } from "../../../locales";
import { ThreadActionButton } from "../ThreadActionButton";

/**
 * Entering the button with the pointer calls prefetch, which gives the import a head start on the
 * click.
 */
const ThreadNotesPanel = deferred(async () => (await import("./ThreadNotesPanel")).ThreadNotesPanel);

interface ThreadNotesButtonProps {
  threadId: string;
  isOpen: boolean;
  /**
   * Gets the wanted state, not a mere signal to flip it.
   */
  onToggle(isOpen: boolean): void;
}

/** Its panel hangs under the nearest positioned element. On a phone it shows only where there are notes. */
export function ThreadNotesButton({ threadId, isOpen, onToggle }: ThreadNotesButtonProps) {
  // Also 0 while the notes are loading, so on a phone the button is hidden until they arrive.
  const count = useThreadNotes(threadId).data?.notes.length ?? 0;
  // The first opening brings the panel's code.
  const [wasOpen, setWasOpen] = useState(isOpen);
  // Setting state while rendering makes React render again at once, before the children. The check
  // on `wasOpen` ends the loop, and nothing sets it back.
  if (isOpen && !wasOpen) setWasOpen(true);
  const button = useRef<HTMLButtonElement>(null);

  // Closing from inside the panel removes the focused element, so the focus goes back to the
  // button.
  function close() {
    onToggle(false);
    button.current?.focus();
  }

  return (
    <>
      <ThreadActionButton
        ref={button}
        label={messages["common.notes.title"]()}
        hint={messages["common.notes.noteCount"]({ count })}
        aria-expanded={isOpen}
        className={classes("relative", count > 0 ? "text-warning" : "max-md:hidden")}
        onPointerEnter={ThreadNotesPanel.prefetch}
        onClick={() => onToggle(!isOpen)}
      >
        <StickyNote />
        {count > 0 && (
          <span className="absolute top-0 right-0 min-w-3.5 rounded-full bg-warning px-1 text-[10px] text-page leading-3.5 max-md:top-1.5 max-md:right-1.5">
            {count}
          </span>
        )}
      </ThreadActionButton>
      {wasOpen && <ThreadNotesPanel threadId={threadId} isOpen={isOpen} onClose={close} />}
    </>
  );
}
