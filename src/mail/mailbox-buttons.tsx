/*
 * Provides the two buttons that start work on the mailboxes: fetching new mail and sorting it with
 * AI. Both watch the same store value, so while one job runs both are disabled.
 */
import { RefreshCw, Sparkles } from "lucide-react";
import { Button, classes, IconButton } from "@/core/ui";
import { useMail, useMailStore } from "./state/MailProvider";

export function SyncButton() {
  const store = useMailStore();
  // Null when idle, otherwise the name of the running job. The icon spins for a sync only, though
  // other work blocks the button too.
  const work = useMail((state) => state.mailboxWork);
  return (
    <IconButton label="同步邮件" disabled={work !== null} onClick={() => store.syncMailboxes()}>
      <RefreshCw size={16} className={classes(work === "sync" && "animate-spin")} />
    </IconButton>
  );
}

export function ProcessButton({ className }: { className?: string }) {
  const store = useMailStore();
  const work = useMail((state) => state.mailboxWork);
  return (
    <Button
      kind="quiet"
      size="sm"
      icon={<Sparkles size={14} className={classes(work === "process" && "animate-pulse")} />}
      disabled={work !== null}
      className={className}
      onClick={store.processAllMail}
    >
      {work === "process" ? "整理中" : "AI 整理"}
    </Button>
  );
}
