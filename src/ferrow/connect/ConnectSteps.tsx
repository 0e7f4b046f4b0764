import type { MailProviderPreset } from "common/mail-presets";
import { useState } from "react";
import { ImapConnectForm } from "./ImapConnectForm";
import { type ProviderFilter, ProviderPicker } from "./ProviderPicker";
import { OAuthOnlyNotice } from "./provider-notes";

export type ProviderChoice = MailProviderPreset | "custom";

interface ConnectStepsProps {
  choice: ProviderChoice | undefined;
  onChoose(choice: ProviderChoice | undefined): void;
  onDone(): void;
}

export function ConnectSteps({ choice, onChoose, onDone }: ConnectStepsProps) {
  // Kept here, so that the way back from a form finds the list as it was left.
  const [filter, setFilter] = useState<ProviderFilter>({ search: "", tab: "all" });
  if (!choice) return <ProviderPicker filter={filter} onFilter={setFilter} onChoose={onChoose} />;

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
