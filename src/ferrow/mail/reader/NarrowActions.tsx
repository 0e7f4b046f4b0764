import type { MailThread } from "common/webmail";
import { Forward, ReplyAll, Star, StickyNote } from "lucide-react";
import { openReply } from "../../core/address";
import { DropdownMenu } from "../../core/kit/menus";
import { messages } from "../../locales";
import { useStar } from "./useStar";

interface NarrowActionsProps {
  threadId: string;
  thread: MailThread;
  afterMenu(act: () => void): void;
  onShowNotes(): void;
}

/** In the menu, what stands in the toolbar where that is wide. */
export function NarrowActions({ threadId, thread, afterMenu, onShowNotes }: NarrowActionsProps) {
  const star = useStar(threadId, thread);
  const answer = (mode: "replyAll" | "forward") => () => afterMenu(() => openReply(mode, thread.latest.id));
  return (
    <>
      <DropdownMenu.Item onSelect={answer("replyAll")}>
        <ReplyAll />
        {messages["common.threadDisplay.replyAll"]()}
      </DropdownMenu.Item>
      <DropdownMenu.Item onSelect={answer("forward")}>
        <Forward />
        {messages["common.mail.forward"]()}
      </DropdownMenu.Item>
      <DropdownMenu.Item onSelect={star.toggle}>
        <Star />
        {star.label}
      </DropdownMenu.Item>
      <DropdownMenu.Item onSelect={() => afterMenu(onShowNotes)}>
        <StickyNote />
        {messages["common.notes.title"]()}
      </DropdownMenu.Item>
      <DropdownMenu.Separator />
    </>
  );
}
