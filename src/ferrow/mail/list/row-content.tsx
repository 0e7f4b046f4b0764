import type { ThreadListItem, ThreadSummary } from "common/webmail";
import { Pencil, Star, Users } from "lucide-react";
import { type ComponentType, memo, type ReactNode } from "react";
import { isSameJson } from "@/core/keep-known";
import { classes } from "@/core/ui/classes";
import { useListDate } from "../../core/text/dates";
import { subjectText } from "../../core/text/names";
import { messages } from "../../locales";
import { highlightMatches } from "../highlightMatches";
import { SenderAvatar } from "../SenderAvatar";
import { recipientsText, senderText, type ThreadMarks } from "./row-rules";

/** A list that was fetched again brings new records: a row is drawn again only if its own says something new. */
export const memoRow = <Props extends { thread: ThreadListItem }>(Row: ComponentType<Props>) =>
  memo(Row, (before, now) =>
    (Object.keys(now) as (keyof Props)[]).every(
      (name) => before[name] === now[name] || (name === "thread" && isSameJson(before.thread, now.thread)),
    ),
  );

export const RowAvatar = ({ summary: { isGroupThread, latest } }: { summary: ThreadSummary }) =>
  isGroupThread ? (
    <span className="sender-avatar mt-1 size-8">
      <Users className="size-4" />
    </span>
  ) : (
    <SenderAvatar
      email={latest.sender.email}
      name={senderText(latest)}
      hasLogo={latest.hasSenderLogo}
      className="mt-1 size-8"
    />
  );

interface RowLinesProps {
  summary: ThreadSummary;
  marks: ThreadMarks;
  isOpen: boolean;
  /** Given in a list of one's own mail, which names the recipients in place of the sender. */
  ownAddress?: string;
  highlight?: string;
  chips?: ReactNode;
}

export function RowLines({ summary, marks, isOpen, ownAddress, highlight, chips }: RowLinesProps) {
  const { latest, totalReplies, hasDraft, labels } = summary;
  const date = useListDate(latest.receivedOn);
  const isNew = marks.isUnread && !isOpen;
  const people = ownAddress === undefined ? senderText(latest) : recipientsText(latest, ownAddress);
  return (
    <span className="block min-w-0 flex-1">
      <span className="flex items-center gap-1">
        <span className={classes("truncate text-base/5", isNew ? "font-bold" : "font-medium text-muted")}>
          {highlightMatches(people, highlight)}
        </span>
        {isNew && ownAddress === undefined && (
          <span role="img" aria-label="未读" className="size-1.5 shrink-0 rounded-full bg-accent" />
        )}
        {totalReplies > 1 && (
          <span
            title={messages["common.mail.replies"]({ count: totalReplies })}
            className="text-faint text-xs"
          >
            [{totalReplies}]
          </span>
        )}
        {hasDraft && (
          <span role="img" aria-label="Draft" title="Draft">
            <Pencil className="size-3 text-accent" />
          </span>
        )}
        {labels.some(({ name }) => name.toLowerCase() === "notes") && (
          <span
            title={messages["common.notes.title"]()}
            className="size-2.5 shrink-0 rounded-sm bg-amber-400"
          />
        )}
        {marks.isStarred && (
          <Star
            role="img"
            aria-label={messages["common.mailCategories.starred"]()}
            className="size-3 shrink-0 fill-yellow-400 text-yellow-500"
          />
        )}
        <time className={classes("ml-auto shrink-0 pl-1 text-xs", !isOpen && "text-faint")}>{date}</time>
      </span>
      <span className="flex items-center justify-between gap-2">
        <span className={classes("h-5 truncate", marks.isUnread ? "font-medium" : "text-muted")}>
          {highlightMatches(subjectText(latest.subject), highlight)}
        </span>
        {chips}
      </span>
      <span className="block truncate text-faint">{latest.title}</span>
    </span>
  );
}
