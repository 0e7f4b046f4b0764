import type { MailProviderPreset } from "common/mail-presets";
import { isEmail } from "common/text";
import { type SyntheticEvent, useState } from "react";
import { toast } from "sonner";
import { Button } from "../core/kit/Button";
import { DialogFooter } from "../core/kit/dialog";
import { rpcClient } from "../core/rpc";
import {
  guessServers,
  type MailboxServers,
  type ProviderHints,
  presetOfAddress,
  serversOfPreset,
} from "./connect-rules";
import { Field, imapText } from "./form-pieces";

export interface FoundServers extends MailboxServers, ProviderHints {
  /** They may well need a correction. */
  showsServers: boolean;
}

export interface Sender {
  email: string;
  name: string;
}

interface AddressStepProps {
  sender: Sender;
  preset?: MailProviderPreset;
  onChange(sender: Sender): void;
  onFound(found: FoundServers): void;
  onBack?(): void;
}

const discover = (email: string): Promise<FoundServers> =>
  rpcClient.connections.imap.discover.query({ email }).then(
    (discovery) => ({ ...discovery, showsServers: discovery.source === "guess" }),
    () => ({ ...guessServers(email), showsServers: true }),
  );

/** Asks for the address, and finds its servers. */
export function AddressStep({
  sender: { email, name },
  preset,
  onChange,
  onFound,
  onBack,
}: AddressStepProps) {
  const [isDetecting, setDetecting] = useState(false);

  function applyPreset(preset: MailProviderPreset) {
    const owner = presetOfAddress(email) ?? preset;
    const { note, helpUrl, group } = preset;
    if (owner !== preset) toast.error(`该地址属于${owner.name}，请返回选择对应的服务商`);
    else onFound({ ...serversOfPreset(preset, email), note, helpUrl, showsServers: group === "business" });
  }

  async function submit(event: SyntheticEvent) {
    event.preventDefault();
    if (!isEmail(email)) return;
    if (preset) return applyPreset(preset);
    setDetecting(true);
    onFound(await discover(email));
  }

  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <Field
        autoFocus
        id="mailbox-email"
        type="email"
        label={imapText("email")}
        placeholder={preset?.placeholder}
        // The servers that are being found belong to this address, and will get its password.
        readOnly={isDetecting}
        value={email}
        onChange={(email) => onChange({ email: email.trim(), name })}
      />
      <Field
        id="mailbox-name"
        label={imapText("name")}
        value={name}
        onChange={(name) => onChange({ email, name })}
      />
      <DialogFooter>
        {onBack && (
          <Button variant="outline" size="sm" onClick={() => onBack()}>
            {imapText("back")}
          </Button>
        )}
        <Button
          type="submit"
          size="sm"
          disabled={!email}
          isLoading={isDetecting}
          loadingText={imapText("detecting")}
        >
          {imapText("continue")}
        </Button>
      </DialogFooter>
    </form>
  );
}
