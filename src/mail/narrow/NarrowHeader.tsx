/*
 * Draws a header row: the title of the current list, a count, and the buttons that process and
 * sync mail. All its data comes from the mail store and it keeps no state of its own.
 */
import { RefreshCw } from "lucide-react";
import { Button, classes } from "@/core/ui";
import { ProcessButton } from "../mailbox-buttons";
import { isOverview } from "../rules/address";
import { listTitle } from "../rules/listTitle";
import { useMail, useMailStore } from "../state/MailProvider";

/** Between a phone and a wide window. */
export function NarrowHeader() {
  const store = useMailStore();
  const title = useMail(listTitle);
  // The overview lists rules, so these are counted there; elsewhere 50 mails in 2 accounts give
  // “50 封 · 2 个账户”.
  const counts = useMail(({ filters, rules, mails, accounts }) =>
    isOverview(filters) ? `${rules.length} 个聚合` : `${mails.length} 封 · ${accounts.length} 个账户`,
  );
  // Null means no work is running. Other work than "sync" also disables the button, but leaves its
  // icon still and its label unchanged.
  const work = useMail((state) => state.mailboxWork);
  return (
    <header className="flex shrink-0 items-center py-2 pr-2 pl-4">
      <div className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-2">
        <h2 className="truncate font-semibold text-lg">{title}</h2>
        <span className="text-faint text-xs tabular-nums">{counts}</span>
      </div>
      <ProcessButton />
      <Button
        kind="quiet"
        size="sm"
        icon={<RefreshCw size={14} className={classes(work === "sync" && "animate-spin")} />}
        disabled={work !== null}
        onClick={() => store.syncMailboxes()}
      >
        {work === "sync" ? "同步中" : "同步邮件"}
      </Button>
    </header>
  );
}
