/*
 * Lists what can be done with a thread in the context menu, grouped into opening and answering,
 * labels, moving, and marking. Small functions turn the folder and the thread's marks into entries
 * of text, icon and action, and `items` renders them. When an entry is chosen, `targetsOf` works
 * out the ids it applies to, and the action gets them as its argument. Entries that concern only
 * the clicked thread ignore that argument.
 */
import type { ThreadListItem } from "common/webmail";
import {
  Archive,
  ArchiveRestore,
  Clock,
  ExternalLink,
  Forward,
  Inbox,
  type LucideIcon,
  Mail,
  MailOpen,
  OctagonAlert,
  Reply,
  ReplyAll,
  Star,
  StarOff,
  Tag,
  Trash2,
  Zap,
} from "lucide-react";
import { useIsMobile } from "@/core/ui/viewport";
import { type MoveDestination, useOptimisticThreadState } from "../../core/actions/optimistic-state";
import type { ThreadActions } from "../../core/actions/thread-actions";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { openReply, type ReplyMode, showThread } from "../../core/address";
import { useLabels } from "../../core/data/labels";
import { ContextMenu } from "../../core/kit/menus";
import { messages } from "../../locales";
import { marksOf, type ThreadMarks } from "./row-rules";
import { setSelection, targetsOf } from "./selection";

/** On a phone neither side of the menu has room for another, so the labels lie over it. */
const OVER_MENU_PX = -176;

/**
 * `act` may ignore the targets, as the entries for opening and answering do.
 */
type Entry = [text: string, icon: LucideIcon, act: (targets: string[]) => unknown];

/**
 * Picks the moves that make sense from the given folder. The order of the checks counts: spam,
 * snoozed and bin are dealt with first, so the test for anything but the inbox catches the rest,
 * such as "archive" or "sent", and the final list is the inbox's own. In the bin, moving there is
 * replaced by deleting.
 */
function moveEntries(folder: string, actions: ThreadActions): Entry[] {
  const to = (destination: MoveDestination) => (ids: string[]) =>
    actions.optimisticMoveThreadsTo(ids, folder, destination);
  const toBin: Entry = [messages["common.mail.moveToBin"](), Trash2, to("bin")];
  if (folder === "spam") return [[messages["common.mail.moveToInbox"](), Inbox, to("inbox")], toBin];
  if (folder === "snoozed") return [["Unsnooze", Inbox, actions.optimisticUnsnooze], toBin];
  if (folder === "bin")
    return [
      [messages["common.mail.restoreFromBin"](), ArchiveRestore, to("inbox")],
      [messages["common.mail.deleteFromBin"](), Trash2, actions.deleteThreads],
    ];
  if (folder !== "inbox") return [[messages["common.mail.unarchive"](), ArchiveRestore, to("inbox")], toBin];
  return [
    [messages["common.mail.archive"](), Archive, to("archive")],
    [messages["common.mail.moveToSpam"](), OctagonAlert, to("spam")],
    toBin,
  ];
}

/**
 * The direction comes from the clicked thread and holds for all targets. If it is starred and the
 * selection also contains unstarred threads, `!isStarred` is false and the star is taken off every
 * one of them.
 */
const markEntries = ({ isUnread, isImportant, isStarred }: ThreadMarks, actions: ThreadActions): Entry[] => [
  isUnread
    ? [messages["common.mail.markAsRead"](), MailOpen, actions.optimisticMarkAsRead]
    : [messages["common.mail.markAsUnread"](), Mail, actions.optimisticMarkAsUnread],
  [
    messages[isImportant ? "common.mail.removeFromImportant" : "common.mail.markAsImportant"](),
    Zap,
    (ids) => actions.optimisticToggleImportant(ids, !isImportant),
  ],
  [
    messages[isStarred ? "common.mail.removeFavorite" : "common.mail.addFavorite"](),
    isStarred ? StarOff : Star,
    (ids) => {
      // `ids` was worked out before this call, so emptying the selection next does not change what
      // gets starred.
      actions.optimisticToggleStar(ids, !isStarred);
      setSelection([]);
    },
  ],
];

function openEntries({ id, summary }: ThreadListItem, folder: string): Entry[] {
  // Shows the thread and opens the answer to its latest message, whichever message the reader may
  // have been at.
  const answer = (mode: ReplyMode) => () => {
    showThread(id);
    openReply(mode, summary.latest.id);
  };
  // `window.open` bypasses the router, so the path needs the "/ferrow" prefix that router paths
  // such as "/mail/inbox" lack. Encoding keeps an id in one piece: "a&b" becomes "a%26b" and does
  // not start a second parameter.
  const address = `/ferrow/mail/${encodeURIComponent(folder)}?threadId=${encodeURIComponent(id)}`;
  return [
    [messages["common.mail.openInNewTab"](), ExternalLink, () => window.open(address, "_blank")],
    [messages["common.mail.reply"](), Reply, answer("reply")],
    [messages["common.mail.replyAll"](), ReplyAll, answer("replyAll")],
    [messages["common.mail.forward"](), Forward, answer("forward")],
  ];
}

interface ItemsProps {
  thread: ThreadListItem;
  folder: string;
  /**
   * Called without using the targets; `ThreadContextMenu` opens the dialog for the clicked thread.
   */
  onSnooze(): void;
}

/** The texts and ticks describe the clicked thread; what changes threads applies to the selection, if there is one. */
export function ThreadContextMenuItems({ thread, folder, onSnooze }: ItemsProps) {
  const actions = useOptimisticActions();
  const { userLabels } = useLabels();
  const isMobile = useIsMobile();
  // Combines the summary with pending optimistic changes, so texts and ticks already reflect an
  // action the server has yet to confirm.
  const marks = marksOf(thread.summary, useOptimisticThreadState(thread.id));
  // The text is the React key, so entries rendered in one call need different texts. Targets are
  // looked up on selection of the item, not while rendering.
  const items = (entries: Entry[]) =>
    entries.map(([text, Icon, act]) => (
      <ContextMenu.Item key={text} onSelect={() => act(targetsOf(thread.id))}>
        <Icon />
        {text}
      </ContextMenu.Item>
    ));
  // For labels, `add` is the clicked thread's new tick and applies to every target: unticking a
  // label removes it from the whole selection, whether or not each thread had it.
  return (
    <>
      {items(openEntries(thread, folder))}
      <ContextMenu.Separator />
      <ContextMenu.Sub>
        <ContextMenu.SubTrigger disabled={userLabels.length === 0}>
          <Tag />
          {messages["common.mail.labels"]()}
        </ContextMenu.SubTrigger>
        <ContextMenu.SubContent
          sideOffset={isMobile ? OVER_MENU_PX : undefined}
          className="max-h-[min(520px,var(--radix-popper-available-height))] max-md:max-w-60"
        >
          {userLabels.map(({ id, name }) => (
            <ContextMenu.CheckboxItem
              key={id}
              checked={marks.labelIds.includes(id)}
              onCheckedChange={(add) => actions.optimisticToggleLabel(targetsOf(thread.id), id, add)}
            >
              {name}
            </ContextMenu.CheckboxItem>
          ))}
        </ContextMenu.SubContent>
      </ContextMenu.Sub>
      <ContextMenu.Separator />
      {items(moveEntries(folder, actions))}
      <ContextMenu.Separator />
      {items([...markEntries(marks, actions), ["Snooze", Clock, onSnooze]])}
    </>
  );
}
