import { useMutation, useQueryClient } from "@tanstack/react-query";
import type { MailProviderPreset } from "common/mail-presets";
import { ChevronRight } from "lucide-react";
import { type SyntheticEvent, useState } from "react";
import { toast } from "sonner";
import { fingerprint } from "@/core/saving";
import { useUnsaved } from "../core/data/unsaved";
import { Button } from "../core/kit/Button";
import { Checkbox, Label } from "../core/kit/controls";
import { DialogFooter } from "../core/kit/dialog";
import { detailsOf, rpcClient } from "../core/rpc";
import { AddressStep, type FoundServers, type Sender } from "./AddressStep";
import { areServersComplete, imapOAuthStartUrl, type MailboxServers } from "./connect-rules";
import { Field, imapText } from "./form-pieces";
import { OAuthOnlyNotice, ProviderNote } from "./provider-notes";
import { ServerSettingsFields } from "./ServerSettingsFields";

interface Connecting {
  sender: Sender;
  found?: FoundServers;
}

interface ImapConnectFormProps {
  /** The settings of a mailbox that is connected again: only the password is asked for. */
  initial?: MailboxServers & { email: string; name?: string };
  preset?: MailProviderPreset;
  onDone?(connectionId: string): void;
  onBack?(): void;
}

export function ImapConnectForm({ initial, preset, onDone, onBack }: ImapConnectFormProps) {
  const queryClient = useQueryClient();
  // Typed over servers that have been changed elsewhere since, it would bring the old ones back.
  const begun = initial ? fingerprint(JSON.stringify(initial)) : (preset?.id ?? "custom");
  const [unsaved, setUnsaved] = useUnsaved<Connecting>(`connect:${begun}`);
  const { sender, found }: Connecting = unsaved ?? {
    sender: { email: initial?.email ?? "", name: initial?.name ?? "" },
    found: initial && { ...initial, showsServers: true },
  };
  const setFound = (found?: FoundServers) => setUnsaved({ sender, found });
  // Never kept beyond this form.
  const [password, setPassword] = useState("");

  const {
    mutate: connect,
    isPending,
    error,
  } = useMutation({
    async mutationFn({ imap, smtp, serverSavesSent }: MailboxServers) {
      const mailbox = { email: sender.email, name: sender.name || undefined, providerId: preset?.id };
      return rpcClient.connections.imap.create.mutate({ ...mailbox, password, imap, smtp, serverSavesSent });
    },
    async onSuccess({ id }) {
      toast.success(imapText("success"));
      setUnsaved(undefined);
      await queryClient.invalidateQueries();
      onDone?.(id);
    },
    onError: ({ message }) => toast.error(message || imapText("error")),
  });

  if (!found)
    return (
      <AddressStep
        sender={sender}
        preset={preset}
        onChange={(sender) => setUnsaved({ sender })}
        onFound={setFound}
        onBack={onBack}
      />
    );

  const back = () => setFound(undefined);
  if (found.requiresOAuth)
    return <OAuthOnlyNotice hints={found} linkText="查看官方连接说明" backText="返回" onBack={back} />;

  const change = (part: Partial<FoundServers>) => setFound({ ...found, ...part });
  const isComplete = password !== "" && areServersComplete(found);
  const submit = (event: SyntheticEvent) => {
    event.preventDefault();
    if (isComplete && !isPending) connect(found);
  };

  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      {!initial && <p className="break-all text-muted">{sender.email}</p>}
      {found.oauthProvider === "microsoft" && (
        <Button
          variant="outline"
          onClick={() => location.assign(imapOAuthStartUrl("microsoft", sender.email))}
        >
          {imapText("signInWith", { provider: "Microsoft" })}
        </Button>
      )}
      <ProviderNote hints={found} linkText={imapText("learnMore")} />
      <input hidden readOnly name="username" autoComplete="username" value={sender.email} />
      <Field
        autoFocus
        id="mailbox-password"
        type="password"
        // Else the browser offers to store it as the password of one's sign-in here.
        autoComplete="one-time-code"
        label={imapText("password")}
        hint={imapText("passwordHint")}
        value={password}
        onChange={setPassword}
      />
      <Button
        variant="ghost"
        size="xs"
        aria-expanded={found.showsServers}
        className="-ml-2 self-start px-2 not-hover:bg-transparent"
        onClick={() => change({ showsServers: !found.showsServers })}
      >
        <ChevronRight className="in-aria-expanded:rotate-90 transition-transform" />
        {imapText("serverSettings")}
      </Button>
      {found.showsServers && (
        <>
          <ServerSettingsFields
            title={imapText("incoming")}
            idPrefix="imap"
            value={found.imap}
            onChange={(imap) => change({ imap })}
          />
          <ServerSettingsFields
            title={imapText("outgoing")}
            idPrefix="smtp"
            value={found.smtp}
            onChange={(smtp) => change({ smtp })}
          />
          <Label className="flex items-center gap-2 font-normal max-md:min-h-11">
            <Checkbox
              checked={found.serverSavesSent}
              onCheckedChange={(serverSavesSent) => change({ serverSavesSent })}
            />
            {imapText("serverSavesSent")}
          </Label>
        </>
      )}
      {detailsOf(error) && (
        <div data-tone="danger" className="kit-notice kit-tone">
          <div className="wrap-anywhere min-w-0">
            <p className="font-medium">{error?.message}</p>
            <p className="text-ink">{detailsOf(error)}</p>
          </div>
        </div>
      )}
      <DialogFooter>
        {!initial && (
          <Button variant="outline" size="sm" onClick={back}>
            {imapText("back")}
          </Button>
        )}
        <Button
          type="submit"
          size="sm"
          disabled={!isComplete}
          isLoading={isPending}
          loadingText={imapText("connecting")}
        >
          {imapText("connect")}
        </Button>
      </DialogFooter>
    </form>
  );
}
