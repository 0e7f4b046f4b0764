/*
 * Opens a dialog in which a mailbox can be connected again. `Content` fetches the connection's
 * stored settings and offers either the form filled with them or a link to sign in with the
 * provider. The outer component owns the open state and closes the dialog when the form reports
 * that it is done.
 */
import { useQuery } from "@tanstack/react-query";
import { type ReactElement, useState } from "react";
import { imapOAuthStartUrl } from "../../connect/connect-rules";
import { imapText } from "../../connect/form-pieces";
import { ImapConnectForm } from "../../connect/ImapConnectForm";
import { Dialog, DialogContent, DialogDescription, DialogTitle, DialogTrigger } from "../../core/kit/dialog";
import { Skeleton } from "../../core/kit/display";
import { Failed } from "../../core/kit/states";
import { useRpc } from "../../core/rpc";

interface Reconnecting {
  connectionId: string;
  onDone(): void;
}

function Content({ connectionId, onDone }: Reconnecting) {
  // Never a kept copy: the form takes the servers once, and would save old ones again.
  const { data, error, refetch } = useQuery(
    useRpc().connections.imap.settings.queryOptions({ connectionId }, { gcTime: 0 }),
  );

  function body() {
    // Only an error without data blocks the form. A failed refetch must not take it away while
    // someone is typing.
    if (!data && error) return <Failed onRetry={refetch}>{error.message}</Failed>;
    if (!data) return ["first", "second"].map((bar) => <Skeleton key={bar} className="h-10" />);
    // The link needs both the method and a provider to build its address, so if either is missing
    // the form is used.
    if (data.authMethod !== "xoauth2" || !data.oauthProvider)
      return <ImapConnectForm initial={data} onDone={onDone} />;
    // A plain link that leaves the app, so `onDone` is not called on this path.
    return (
      <a href={imapOAuthStartUrl(data.oauthProvider, data.email)} className="text-accent underline">
        {imapText("signInWith", { provider: data.oauthProvider === "microsoft" ? "Microsoft" : "Google" })}
      </a>
    );
  }

  return (
    <>
      <DialogDescription className="break-all">{data?.email}</DialogDescription>
      {body()}
    </>
  );
}

/** `children` is the button that opens it. */
export function ReconnectMailboxDialog(props: Reconnecting & { children: ReactElement }) {
  const [isOpen, setOpen] = useState(false);

  function finish() {
    setOpen(false);
    // Lets the card clear its failure and have the data fetched again.
    props.onDone();
  }

  return (
    <Dialog open={isOpen} onOpenChange={setOpen}>
      <DialogTrigger asChild>{props.children}</DialogTrigger>
      <DialogContent className="max-w-170">
        <DialogTitle>{imapText("reconnectTitle")}</DialogTitle>
        <Content connectionId={props.connectionId} onDone={finish} />
      </DialogContent>
    </Dialog>
  );
}
