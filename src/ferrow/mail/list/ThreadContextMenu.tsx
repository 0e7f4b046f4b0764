/*
 * Puts a single context menu around the whole list and finds out from the event which row it is
 * for. `aim` looks up the nearest element with `data-thread-id` and keeps its thread in state,
 * from which the menu items are drawn. Mouse users reach it by the contextmenu event, touch users
 * already at pointer down. Snoozing goes on in a dialog with its own state, opened once the menu
 * has closed.
 */
import type { ThreadListItem } from "common/webmail";
import { useAtomValue } from "jotai";
import { type PointerEvent, type ReactNode, type SyntheticEvent, useRef, useState } from "react";
import { listLoadingAtom } from "../../core/data/view-state";
import { deferred } from "../../core/deferred";
import { ContextMenu, useAfterMenu } from "../../core/kit/menus";
import { ThreadContextMenuItems } from "./ThreadContextMenuItems";

/**
 * The dialog's code is loaded by a dynamic import, and `deferred` gets the named export out of the
 * module.
 */
const ThreadSnoozeDialog = deferred(() =>
  import("./ThreadSnoozeDialog").then((module) => module.ThreadSnoozeDialog),
);

interface ThreadContextMenuProps {
  threads: ThreadListItem[];
  folder: string;
  children: ReactNode;
}

/** One menu for all rows. It speaks of the row under the last right click or touch. */
export function ThreadContextMenu({ threads, folder, children }: ThreadContextMenuProps) {
  // Set by `MailList`: during a refresh the trigger is disabled.
  const isLoading = useAtomValue(listLoadingAtom);
  const [thread, setThread] = useState<ThreadListItem>();
  // Kept apart from `thread`, so that aiming at another row does not change which thread an open
  // dialog is about.
  const [snoozedId, setSnoozedId] = useState<string>();
  const { afterMenu, onCloseAutoFocus } = useAfterMenu();
  // A ref is enough, as only event handlers read it and no render depends on it.
  const hasOpened = useRef(false);

  function aim(event: SyntheticEvent) {
    const id = (event.target as Element).closest<HTMLElement>("[data-thread-id]")?.dataset.threadId;
    const aimedAt = threads.find((thread) => thread.id === id);
    if (aimedAt) setThread(aimedAt);
    // This also keeps our own menu shut.
    else if (event.type === "contextmenu") event.preventDefault();
    else setThread(undefined);
  }

  // A touch aims before the long press is over, so the content is ready for the right row.
  // Resetting `hasOpened` lets an ordinary tap through: only a touch during which the menu opened
  // has its end cancelled. Off a row, `thread` becomes undefined and no content is rendered.
  function startTouch(event: PointerEvent) {
    if (event.pointerType === "mouse") return;
    hasOpened.current = false;
    aim(event);
  }

  return (
    <>
      <ContextMenu.Root
        modal={false}
        onOpenChange={(isOpen) => {
          hasOpened.current = isOpen;
        }}
      >
        <ContextMenu.Trigger
          disabled={isLoading}
          className="block h-full"
          onContextMenu={aim}
          onPointerDown={startTouch}
          // Some browsers take the end of a long press for a click, which would open the mail over the menu.
          onTouchEnd={(event) => hasOpened.current && event.preventDefault()}
        >
          {children}
        </ContextMenu.Trigger>
        {thread && (
          <ContextMenu.Content
            className="w-56"
            onContextMenu={(event) => event.preventDefault()}
            onCloseAutoFocus={onCloseAutoFocus}
          >
            <ThreadContextMenuItems
              thread={thread}
              folder={folder}
              onSnooze={() => afterMenu(() => setSnoozedId(thread.id))}
            />
          </ContextMenu.Content>
        )}
      </ContextMenu.Root>
      {snoozedId && <ThreadSnoozeDialog threadId={snoozedId} onClose={() => setSnoozedId(undefined)} />}
    </>
  );
}
