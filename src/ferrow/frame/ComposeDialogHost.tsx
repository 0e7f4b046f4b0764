import { EarlyText } from "../compose/early-text";
import { ConnectMailbox } from "../connect/ConnectMailboxDialog";
import { closeCompose, isComposeOpen, useFromAddress } from "../core/address";
import { useConnections } from "../core/data/connections";
import { Contained, deferred } from "../core/deferred";
import { Button } from "../core/kit/Button";
import { Dialog, DialogClose, DialogContent, DialogDescription, DialogTitle } from "../core/kit/dialog";
import { messages } from "../locales";

const LazyCreateEmail = deferred(async () => (await import("../compose/CreateEmail")).CreateEmail);

export const prefetchCreateEmail = LazyCreateEmail.prefetch;

/** The new mail, over the whole page for as long as the address says so. Before that comes a mailbox to send it from. */
export function ComposeDialogHost() {
  const isOpen = useFromAddress(isComposeOpen);
  const hasNoMailbox = useConnections().data?.connections.length === 0;
  if (hasNoMailbox)
    return (
      <Dialog open={isOpen} onOpenChange={closeCompose}>
        <DialogContent hideClose className="max-w-170">
          {/* The new mail follows as soon as there is one. */}
          <ConnectMailbox onDone={() => {}} />
        </DialogContent>
      </Dialog>
    );
  return (
    <Dialog open={isOpen} onOpenChange={closeCompose}>
      <DialogContent
        hideClose
        // Only a toast lies outside it, and a press on that must not close the mail.
        onInteractOutside={(event) => event.preventDefault()}
        className="h-full max-h-none w-full max-w-none gap-0 rounded-none bg-panel p-0 shadow-none"
      >
        <DialogTitle className="sr-only">{messages["common.commandPalette.commands.newEmail"]()}</DialogTitle>
        <DialogDescription className="sr-only">Compose a new email</DialogDescription>
        <Contained>
          <EarlyText label="Enter email" />
          <LazyCreateEmail />
        </Contained>
        {/* The composer has its own way out; a failure in its place has none. */}
        <DialogClose asChild>
          <Button
            variant="ghost"
            size="xs"
            className="absolute top-3 right-3 hidden [[role=alert]+&]:inline-flex"
          >
            {messages["common.actions.close"]()}
          </Button>
        </DialogClose>
      </DialogContent>
    </Dialog>
  );
}
