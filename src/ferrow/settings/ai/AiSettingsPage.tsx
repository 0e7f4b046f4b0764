/*
 * Lays out the AI settings as three tabs, with the assistant's messaging section below them. The
 * tabs follow the shared AI settings: while AI is off, the features tab is forced and the others
 * are locked, since the way back on is there. The messaging section stands outside the tabs and
 * does not depend on that switch.
 */
import { Tabs } from "radix-ui";
import { useState } from "react";
import { messages } from "../../locales";
import { StoredSettingsSection } from "../StoredSettingsSection";
import { AiFeaturesTab } from "./AiFeaturesTab";
import { AssistantChannelsSection } from "./AssistantChannelsSection";
import { AutoLabelsEditor } from "./AutoLabelsEditor";
import { SystemPromptsEditor } from "./SystemPromptsEditor";
import { useAiSettings } from "./useAiSettings";

/**
 * "features" is also named in `AiSettingsTabs`, as the first choice and as the tab that stays open
 * to use while AI is off. Change it in all those places together.
 */
const TABS = [
  { value: "features", label: "功能", Panel: AiFeaturesTab },
  { value: "labels", label: "自动标签", Panel: AutoLabelsEditor },
  { value: "prompts", label: "提示词", Panel: SystemPromptsEditor },
];

function AiSettingsTabs() {
  const isOff = useAiSettings().settings.disabled;
  // The choice is not overwritten while AI is off. With "labels" chosen, the tabs show "features"
  // as long as `isOff` holds, and "labels" again after it.
  const [chosen, setChosen] = useState("features");
  return (
    <Tabs.Root value={isOff ? "features" : chosen} onValueChange={setChosen}>
      <Tabs.List data-look="line" className="kit-tabs mb-5">
        {TABS.map(({ value, label }) => (
          <Tabs.Trigger
            key={value}
            value={value}
            disabled={isOff && value !== "features"}
            className="disabled:opacity-50"
          >
            {label}
          </Tabs.Trigger>
        ))}
      </Tabs.List>
      {TABS.map(({ value, Panel }) => (
        // Kept, since labels and prompts may stand half written there.
        <Tabs.Content
          key={value}
          value={value}
          forceMount
          tabIndex={-1}
          className="flex flex-col gap-4 outline-none data-[state=inactive]:hidden"
        >
          <Panel />
        </Tabs.Content>
      ))}
    </Tabs.Root>
  );
}

export const AiSettingsPage = () => (
  <StoredSettingsSection
    title={messages["pages.settings.ai.title"]()}
    description={messages["pages.settings.ai.description"]()}
  >
    <AiSettingsTabs />
    <AssistantChannelsSection />
  </StoredSettingsSection>
);
