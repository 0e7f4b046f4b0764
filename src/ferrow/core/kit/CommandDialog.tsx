import type { ReactNode } from "react";
import { Dialog, DialogContent, DialogDescription, DialogTitle } from "./dialog";

interface CommandDialogProps {
  title: string;
  description: string;
  /** Escape, or a click beside it. */
  onDismiss(): void;
  children: ReactNode;
}

/** Open while it is mounted. It stands apart from the command menu, so that it can open before that has arrived. */
export function CommandDialog({ title, description, onDismiss, children }: CommandDialogProps) {
  return (
    <Dialog open onOpenChange={onDismiss}>
      <DialogContent hideClose className="mail-command-dialog">
        <header className="flex shrink-0 items-baseline gap-2 px-4 pt-3">
          <DialogTitle className="shrink-0 pr-0 text-sm">{title}</DialogTitle>
          <DialogDescription className="mt-0 truncate text-faint text-xs">{description}</DialogDescription>
        </header>
        {children}
      </DialogContent>
    </Dialog>
  );
}
