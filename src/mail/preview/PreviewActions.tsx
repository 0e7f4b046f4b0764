/*
 * Draws the bar above an open mail, with reply, star, mark as unread, delete and close. The three
 * actions that change the mail wait for the server and then alter the store, so a failed call
 * leaves the list and the counts as they were.
 */
import type { Email } from "common/mail";
import { Mail, Reply, Trash2, X } from "lucide-react";
import { Link } from "react-router";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { IconButton, useToast } from "@/core/ui";
import { detailPath } from "../rules/address";
import { starLabel } from "../rules/mail-texts";
import { StarIcon } from "../StarIcon";
import { useMail, useMailStore } from "../state/MailProvider";

/**
 * The mail passed in is the reader's own copy, which the store does not reach; onStarred carries
 * the new star back to it.
 */
export function PreviewActions({ mail: opened, onStarred }: { mail: Email; onStarred(flag: 0 | 1): void }) {
  const store = useMailStore();
  const toast = useToast();
  const { id } = opened;
  // The star can also be set in the list while the mail is open.
  const mail = useMail((state) => state.mails.find((listed) => listed.id === id)) ?? opened;
  // Three separate actions, so that each has its own failure text.
  const [starring, marking, deleting] = [
    useAction("星标更新失败"),
    useAction("阅读状态更新失败"),
    useAction("删除失败"),
  ];
  // While one of the three runs, all three buttons are disabled, so a mail cannot be starred while
  // it is being deleted.
  const isBusy = starring.isBusy || marking.isBusy || deleting.isBusy;

  const star = () =>
    starring.run(async () => {
      // Worked out before the wait, from the mail as it was drawn: a star of 1 becomes 0 here and
      // false in the call.
      const is_starred = mail.is_starred ? 0 : 1;
      await api.mail.toggleStar(id, !mail.is_starred);
      onStarred(is_starred);
      store.flagMails([id], { is_starred });
      // A mail without a star no longer belongs in the starred view. The view is read after the
      // wait, since the user may have switched meanwhile.
      if (!is_starred && store.getState().filters.view === "starred") store.dropFromView([id]);
    });

  const markUnread = () =>
    marking.run(async () => {
      await api.mail.markRead(id, false);
      store.flagMails([id], { is_read: 0 });
      store.refreshCounts();
      toast.success("已标为未读");
    });

  // Refusing the question ends it here, before the action starts and the buttons are disabled.
  const remove = () =>
    confirm("确认删除此邮件？") &&
    deleting.run(async () => {
      await api.mail.deleteEmail(id);
      store.forgetDeleted([id]);
      store.refreshCounts();
      toast.success("邮件已删除");
    });

  return (
    <div className="@container flex h-14 shrink-0 items-center gap-0.5 border-line border-b pr-3 pl-3.5 print:hidden">
      <Link
        to={detailPath(id)}
        className="flex h-8 shrink-0 items-center gap-1.5 rounded-md px-2.5 font-medium text-accent text-sm transition-colors hover:bg-hover active:bg-pressed"
      >
        <Reply size={16} />
        回复
      </Link>
      <IconButton label={starLabel(mail)} disabled={isBusy} onClick={star}>
        <StarIcon isFilled={Boolean(mail.is_starred)} />
      </IconButton>
      <IconButton label="标为未读" disabled={isBusy} onClick={markUnread}>
        <Mail size={16} />
      </IconButton>
      <IconButton label="删除" disabled={isBusy} onClick={remove}>
        <Trash2 size={16} />
      </IconButton>
      <span className="ml-1.5 @max-sm:hidden truncate border-line border-l pl-3 text-faint text-xs">
        {mail.account_email}
      </span>
      <IconButton label="关闭阅读栏" className="ml-auto" onClick={store.closePreview}>
        <X size={16} />
      </IconButton>
    </div>
  );
}
