/*
 * Runs syncs and removals of mailboxes behind one lock and keeps the last sync failure of each
 * account. Both go through `run`, which takes the lock, waits for the operation, passes an error
 * to its failure callback and frees the lock.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useRef, useState } from "react";
import { toast } from "sonner";
import { rpcClient } from "../../core/rpc";
import type { MailAccountsContextValue } from "../../frame/accounts";
import { useRemoveMailbox } from "./useRemoveMailbox";

export type AccountOperations = ReturnType<typeof useAccountOperations>;

/** One sync or removal at a time, for the whole page. */
export function useAccountOperations(context: MailAccountsContextValue) {
  const queryClient = useQueryClient();
  const removeMailbox = useRemoveMailbox(context);
  const [runningId, setRunningId] = useState<string>();
  const [failures, setFailures] = useState<Record<string, string | undefined>>({});
  // The state comes too late for a second click in the same moment.
  const isLocked = useRef(false);

  // Built from the old state, so failures of other accounts are kept. Leaving out the message
  // clears the entry.
  const noteFailure = (id: string, message?: string) => setFailures((old) => ({ ...old, [id]: message }));

  async function run(id: string, operation: () => Promise<void>, onFailure: (error: Error) => void) {
    // A call during other work is dropped, not queued.
    if (isLocked.current || context.busy) return;
    isLocked.current = true;
    setRunningId(id);
    // Catching here lets the lines below run after a failure too. `onFailure` must not throw, or
    // the lock would stay taken.
    await operation().catch(onFailure);
    isLocked.current = false;
    setRunningId(undefined);
  }

  function recovered(id: string) {
    noteFailure(id, undefined);
    // Without a filter this marks every cached query as stale, not just those of this mailbox.
    queryClient.invalidateQueries();
  }

  const sync = (id: string) =>
    run(
      id,
      async () => {
        await rpcClient.mail.retryMailboxSync.mutate({ connectionId: id });
        recovered(id);
        toast.success("邮箱同步完成");
      },
      (error) => {
        const message = error.message || "同步失败，请检查邮箱连接";
        noteFailure(id, message);
        toast.error(message);
      },
    );

  const remove = (id: string, onRemoved: () => void) =>
    run(
      id,
      async () => {
        await removeMailbox(id);
        // Reached only if the removal succeeded. A failure is shown in a toast but not noted on
        // the card.
        onRemoved();
        toast.success("邮箱已移除");
      },
      ({ message }) => toast.error(message || "移除失败，请重试"),
    );

  return { runningId, isRunning: runningId !== undefined, failures, recovered, sync, remove };
}
