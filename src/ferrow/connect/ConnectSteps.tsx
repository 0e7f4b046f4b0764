import type { MailProviderPreset } from "common/mail-presets";
import { useState } from "react";
import { rpcClient } from "../core/rpc";
import { imapOAuthStartUrl } from "./connect-rules";
import { ImapConnectForm } from "./ImapConnectForm";
import { type ProviderFilter, ProviderPicker } from "./ProviderPicker";
import { OAuthOnlyNotice } from "./provider-notes";

export type ProviderChoice = MailProviderPreset | "custom";

interface ConnectStepsProps {
  choice: ProviderChoice | undefined;
  onChoose(choice: ProviderChoice | undefined): void;
  onDone(): void;
}

/** Where the server can sign in at this provider, and begins it. Else a notice says that it cannot. */
async function signInAt({ domains: [domain] }: MailProviderPreset) {
  const found = await rpcClient.connections.imap.discover.query({ email: `me@${domain}` }).catch(() => null);
  if (found?.oauthProvider) location.assign(imapOAuthStartUrl(found.oauthProvider, ""));
  return Boolean(found?.oauthProvider);
}

export function ConnectSteps({ choice, onChoose, onDone }: ConnectStepsProps) {
  // Kept here, so that the way back from a form finds the list as it was left.
  const [filter, setFilter] = useState<ProviderFilter>({ search: "", tab: "all" });
  async function choose(chosen: ProviderChoice) {
    if (chosen === "custom" || !chosen.requiresOAuth || !(await signInAt(chosen))) onChoose(chosen);
  }
  if (!choice) return <ProviderPicker filter={filter} onFilter={setFilter} onChoose={choose} />;

  const preset = choice === "custom" ? undefined : choice;
  const back = () => onChoose(undefined);
  return preset?.requiresOAuth ? (
    <OAuthOnlyNotice
      hints={preset}
      linkText="查看 Microsoft 官方说明"
      backText="返回选择其他邮箱"
      onBack={back}
    />
  ) : (
    <ImapConnectForm preset={preset} onBack={back} onDone={onDone} />
  );
}
