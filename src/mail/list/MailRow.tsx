/*
 * Draws one mail as a list row: a large button that opens it, with a checkbox, an aggregate button
 * and a small bar of actions laid over it. The row gets the mail as a prop but reads from the
 * store whether it is open, ticked or busy, and sends each press back there. Which controls can be
 * seen is mostly left to styles that react to hover, focus, pointer type and the selecting mark on
 * the surrounding list.
 */
import type { EmailRow } from "common/mail";
import { CircleAlert, Layers, ListPlus, Mail, MailOpen, Paperclip } from "lucide-react";
import { memo } from "react";
import { useTextOfNow } from "@/core/calendar/useToday";
import { Checkbox, classes, IconButton } from "@/core/ui";
import { categoryOf } from "../rules/categories";
import { isImportant, mailListTime, senderLabel, starLabel, subjectLabel } from "../rules/mail-texts";
import { SenderAvatar } from "../SenderAvatar";
import { StarIcon } from "../StarIcon";
import { useMail, useMailStore } from "../state/MailProvider";

/**
 * With memo, a redraw of the list skips rows whose two props are the same as before. This relies
 * on a changed mail arriving as a new object: one altered in place would keep its old text on
 * screen. Changes in the store values read below still redraw the row.
 */
export const MailRow = memo(function MailRow({
  mail,
  isComfortable,
}: {
  mail: EmailRow;
  isComfortable: boolean;
}) {
  const store = useMailStore();
  // Compares with this row's own id, so the component sees a plain yes or no and not the id of
  // whichever mail is open.
  const isOpen = useMail((state) => state.openId === mail.id);
  const isSelected = useMail((state) => state.selection.has(mail.id));
  // False for a read mail, which adds no class. The tint is used only while the mail is not open,
  // since the open row's colour takes its place.
  const tint = !mail.is_read && "bg-unread";

  // The controls stand beside the button that opens the mail, not in it, so that a press on them opens nothing.
  return (
    <li
      data-mail-id={mail.id}
      className={classes(
        "group/row relative border-line border-b transition-colors",
        isOpen ? "bg-accent-soft" : classes("hover:bg-hover/70", tint),
      )}
      onContextMenu={(event) => {
        // Stops the browser's menu and records the mail together with the pointer's place. clientX
        // and clientY are measured from the window's corner, not from the row or the scrolled
        // page, so whatever is placed by them must use fixed coordinates.
        event.preventDefault();
        store.setState({ contextMenu: { mail, x: event.clientX, y: event.clientY } });
      }}
    >
      {isOpen && (
        <span className="-translate-y-1/2 absolute top-1/2 left-0 h-8 w-[3px] rounded-full bg-accent" />
      )}
      <Checkbox
        aria-label={`选择邮件：${subjectLabel(mail)}`}
        checked={isSelected}
        onChange={(isChecked) => store.setMember("selection", mail.id, isChecked)}
        className={classes(
          "absolute inset-y-0 left-0 z-1 w-7 items-start justify-center opacity-0 max-md:w-14",
          "pointer-fine:group-focus-within/row:opacity-100 group-has-focus-visible/row:opacity-100 group-hover/row:opacity-100 group-data-selecting/list:opacity-100",
          isComfortable ? "pt-5.5" : "pt-4",
        )}
      />
      <button
        type="button"
        aria-current={isOpen || undefined}
        onClick={() => store.openMail(mail.id)}
        className={classes(
          "-outline-offset-2 flex w-full gap-2.5 pr-3 pl-7 text-left max-md:pl-3",
          isComfortable ? "py-3" : "py-2",
        )}
      >
        <SenderAvatar
          mail={mail}
          name={senderLabel(mail)}
          className={classes(
            isComfortable ? "size-9" : "size-8",
            // On a phone the checkbox takes its place.
            "max-md:pointer-fine:group-focus-within/row:invisible max-md:group-has-focus-visible/row:invisible max-md:group-hover/row:invisible max-md:group-data-selecting/list:invisible",
          )}
        />
        <Lines mail={mail} />
      </button>
      <IconButton
        size="sm"
        label={`聚合邮件：${senderLabel(mail)}`}
        title="聚合邮件"
        onClick={() => store.openAggregateDialog(mail)}
        className={classes(
          "absolute right-12.5 text-faint max-md:right-10 max-md:-mt-2.5 lg:hidden",
          isComfortable ? "top-3" : "top-2",
        )}
      >
        <Layers size={14} />
      </IconButton>
      <RowActions mail={mail} />
    </li>
  );
});

/**
 * The three text lines of a row: sender and time, subject and marks, preview and category. They
 * are spans because they sit inside a button, where block elements such as div or p are not valid
 * HTML.
 */
function Lines({ mail }: { mail: EmailRow }) {
  // Can come back empty, in which case the row has no category chip.
  const category = categoryOf(mail.ai_category);
  const isUnread = !mail.is_read;
  // Passes a function and not a finished text, so that the hook can work the label out again when
  // the current time calls for it.
  const time = useTextOfNow(() => mailListTime(mail.date));
  // The preview takes the AI summary first, then the snippet, then a fixed notice; an empty string
  // falls through like a missing value. Boolean() around the attachment and star marks matters if
  // they are numbers, because React would print a bare 0.
  return (
    <span className="min-w-0 flex-1">
      <span className="flex items-center gap-1.5">
        <span className={classes("truncate", isUnread && "font-semibold")}>{senderLabel(mail)}</span>
        {isUnread && (
          <span role="img" aria-label="未读" className="size-1.5 shrink-0 rounded-full bg-accent" />
        )}
        <time className="ml-auto shrink-0 text-faint text-xs tabular-nums max-lg:pl-8">{time}</time>
      </span>
      <span className="flex items-center gap-1 text-sm">
        <span className={classes("mr-auto truncate", isUnread ? "font-medium" : "text-muted")}>
          {subjectLabel(mail)}
        </span>
        {isImportant(mail) && (
          <CircleAlert role="img" aria-label="重要" size={13} className="shrink-0 text-danger" />
        )}
        {Boolean(mail.has_attachment) && (
          <Paperclip role="img" aria-label="有附件" size={13} className="shrink-0 text-faint" />
        )}
        {Boolean(mail.is_starred) && <StarIcon isFilled size={13} />}
      </span>
      <span className="flex h-5 items-center gap-2 text-xs">
        <span className="mr-auto truncate text-faint">
          {mail.ai_summary ? `AI · ${mail.ai_summary}` : mail.snippet || "暂无内容预览"}
        </span>
        {category && (
          <span className={classes("shrink-0 rounded-sm px-1", category.chip)}>{category.label}</span>
        )}
      </span>
    </span>
  );
}

/**
 * The bar is hidden until the row is hovered or holds the focus. It stands outside the opening
 * button, so its presses do not open the mail.
 */
function RowActions({ mail }: { mail: EmailRow }) {
  const store = useMailStore();
  // One flag for the whole store: while a rule is being created, the aggregate button is disabled
  // on all rows, not just on the one pressed.
  const isCreatingRule = useMail((state) => state.isCreatingRule);
  // Starring has its own set of ids, so a star on its way does not block the other buttons of the
  // row.
  const isStarring = useMail((state) => state.starringIds.has(mail.id));
  const isBusy = useMail((state) => state.busyIds.has(mail.id));
  // A finger cannot hover: it gets the bar on the one row that it has ticked.
  const isOnlySelected = useMail(({ selection }) => selection.size === 1 && selection.has(mail.id));
  // With mail 7 alone ticked, its row shows the bar on a touch screen. Once 9 is ticked too,
  // neither row does, and the bulk actions serve both.
  return (
    <div
      className={classes(
        // No higher than the last line, so that it cuts through none of the marks above.
        "absolute right-2 bottom-0.5 hidden gap-0.5 rounded-md border border-line bg-raised shadow-xs",
        "pointer-fine:group-focus-within/row:flex group-hover/row:flex group-has-focus-visible/row:flex",
        isOnlySelected && "pointer-coarse:flex",
      )}
    >
      <IconButton
        size="sm"
        label={`聚合 ${senderLabel(mail)} 的所有邮件`}
        disabled={isCreatingRule}
        onClick={() => store.aggregateSender(mail)}
      >
        <Layers size={14} />
      </IconButton>
      <IconButton
        size="sm"
        label={`${starLabel(mail)}：${mail.subject}`}
        title={starLabel(mail)}
        disabled={isStarring}
        onClick={() => store.toggleMailStar(mail)}
      >
        <StarIcon isFilled={Boolean(mail.is_starred)} size={14} />
      </IconButton>
      <IconButton
        size="sm"
        label={mail.is_read ? "标为未读" : "标为已读"}
        disabled={isBusy}
        onClick={() => store.toggleMailRead(mail)}
      >
        {mail.is_read ? <Mail size={14} /> : <MailOpen size={14} />}
      </IconButton>
      <IconButton size="sm" label="转为待办" disabled={isBusy} onClick={() => store.convertMailToTodo(mail)}>
        <ListPlus size={14} />
      </IconButton>
    </div>
  );
}
