/*
 * Draws the bar above an answer: a menu for the kind of answer, whom it concerns, and a button
 * that closes the composer. The mode belongs to the parent: a choice only calls onModeChange, and
 * the label changes when the new mode comes back as a prop.
 */
import { ChevronDown, Forward, Reply, ReplyAll, X } from "lucide-react";
import type { ReplyMode } from "../../core/address";
import { Button, IconButton } from "../../core/kit/Button";
import { DropdownMenu } from "../../core/kit/menus";
import { useComposer } from "../state/context";

export interface ReplyContext {
  mode: ReplyMode;
  senderName?: string;
  senderEmail?: string;
  canReplyAll: boolean;
  onModeChange(mode: ReplyMode): void;
}

const MODES = {
  reply: { label: "Reply", icon: <Reply /> },
  replyAll: { label: "Reply all", icon: <ReplyAll /> },
  forward: { label: "Forward", icon: <Forward /> },
};

export function ReplyHeader({ mode, senderName, senderEmail, canReplyAll, onModeChange }: ReplyContext) {
  const { close } = useComposer();
  // The order here is the order in the menu. The current mode is offered too, so onModeChange may
  // get the mode that is already set.
  const offered: ReplyMode[] = canReplyAll ? ["reply", "replyAll", "forward"] : ["reply", "forward"];
  // With || an empty name falls back to the address as well. If both are missing, the span below
  // stays empty but still fills the width, which keeps the close button at the right edge.
  const sender = senderName || senderEmail;
  return (
    <div className="flex shrink-0 items-center gap-1 border-line border-b px-2 py-1">
      <DropdownMenu.Root>
        <DropdownMenu.Trigger asChild>
          <Button
            variant="ghost"
            size="xs"
            className="text-ink"
            aria-label={`${MODES[mode].label}. Change reply type`}
          >
            {MODES[mode].icon}
            {MODES[mode].label}
            <ChevronDown />
          </Button>
        </DropdownMenu.Trigger>
        <DropdownMenu.Content align="start">
          {offered.map((other) => (
            <DropdownMenu.Item key={other} onSelect={() => onModeChange(other)}>
              {MODES[other].icon}
              {MODES[other].label}
            </DropdownMenu.Item>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Root>
      <span title={senderEmail} className="flex-1 truncate text-muted text-sm">
        {sender && `${mode === "forward" ? "message from" : "to"} ${sender}`}
      </span>
      <IconButton label="Close and keep draft" title="Close · draft is kept (Esc)" onClick={close}>
        <X />
      </IconButton>
    </div>
  );
}
