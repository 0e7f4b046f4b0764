import { useQueryClient } from "@tanstack/react-query";
import type { MailMessage, MailThread } from "common/webmail";
import { Ellipsis, Inbox, MailX, OctagonAlert, Printer, Zap } from "lucide-react";
import { toast } from "sonner";
import type { MoveDestination } from "../../core/actions/optimistic-state";
import { IconButton } from "../../core/kit/Button";
import { DropdownMenu, useAfterMenu } from "../../core/kit/menus";
import { rpcClient, useRpc } from "../../core/rpc";
import { messages } from "../../locales";
import { NarrowActions } from "./NarrowActions";
import { usePrint } from "./print/usePrint";
import { unsubscribeFromList } from "./unsubscribing";
import { useReaderFolder } from "./useReaderFolder";

const isImportant = ({ latest }: MailThread) => latest.tags.some(({ name }) => name === "IMPORTANT");

async function unsubscribe(message: MailMessage) {
  try {
    if (await unsubscribeFromList(message)) toast.success("Unsubscribed successfully!");
  } catch (error) {
    console.error("Error unsubscribing", error);
    toast.error("Failed to unsubscribe");
  }
}

interface MoreActionsProps {
  threadId: string;
  thread: MailThread;
  onMove(destination: MoveDestination): void;
  /** Given where the toolbar is too narrow for all its buttons. */
  onShowNotes?(): void;
}

export function MoreActions({ threadId, thread, onMove, onShowNotes }: MoreActionsProps) {
  const [rpc, queryClient] = [useRpc(), useQueryClient()];
  const { printThread } = usePrint();
  const isPutAway = ["spam", "archive", "bin"].includes(useReaderFolder());
  const { latest } = thread;
  const { afterMenu, onCloseAutoFocus } = useAfterMenu();

  async function markAsImportant() {
    try {
      await rpcClient.mail.toggleImportant.mutate({ ids: [threadId] });
      const marked = await rpcClient.mail.get.query({ id: threadId });
      queryClient.setQueryData(rpc.mail.get.queryKey({ id: threadId }), marked);
      if (isImportant(marked)) return toast.success(messages["common.mail.markedAsImportant"]());
    } catch (error) {
      console.error(error);
    }
    toast.error("Failed to mark as important");
  }

  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <IconButton label="More actions">
          <Ellipsis />
        </IconButton>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end" onCloseAutoFocus={onCloseAutoFocus}>
        {onShowNotes && <NarrowActions {...{ threadId, thread, afterMenu, onShowNotes }} />}
        {isPutAway ? (
          <DropdownMenu.Item onSelect={() => onMove("inbox")}>
            <Inbox />
            {messages["common.mail.moveToInbox"]()}
          </DropdownMenu.Item>
        ) : (
          <>
            <DropdownMenu.Item onSelect={() => printThread(thread)}>
              <Printer />
              {messages["common.threadDisplay.printThread"]()}
            </DropdownMenu.Item>
            <DropdownMenu.Item onSelect={() => onMove("spam")}>
              <OctagonAlert />
              {messages["common.threadDisplay.moveToSpam"]()}
            </DropdownMenu.Item>
            {(latest.listUnsubscribe || latest.listUnsubscribePost) && (
              <DropdownMenu.Item onSelect={() => unsubscribe(latest)}>
                <MailX />
                {messages["common.mailDisplay.unsubscribe"]()}
              </DropdownMenu.Item>
            )}
          </>
        )}
        {!isImportant(thread) && (
          <DropdownMenu.Item onSelect={markAsImportant}>
            <Zap />
            {messages["common.mail.markAsImportant"]()}
          </DropdownMenu.Item>
        )}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
