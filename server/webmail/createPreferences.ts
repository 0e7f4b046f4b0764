import { isPromptPresent, type PromptType } from "common/webmail";
import { defaultUserSettings, type UserSettings } from "common/webmail-settings";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";
import { onePerOwner } from "../core/onePerOwner";

interface Chosen {
  settings?: Partial<UserSettings>;
  prompts?: Partial<Record<PromptType, string>>;
  default_mailbox?: number;
}

const PREFERENCES = defineKind<Chosen & Stored>("webmail-preferences");

/** What one user has chosen in the mail client. */
export function createPreferences({ data }: Backend, owner: number) {
  const record = onePerOwner(data.collection(PREFERENCES), {});
  const chosen = (): Chosen => record.read(owner);
  const choose = (patch: Chosen) => record.change(owner, patch);

  return {
    settings: (): UserSettings => ({ ...defaultUserSettings, language: "zh_CN", ...chosen().settings }),
    /** Each given field is replaced whole. */
    saveSettings: (fields: Partial<UserSettings>) =>
      choose({ settings: { ...chosen().settings, ...fields } }),

    /** Those that the user has written. */
    prompts: () => chosen().prompts ?? {},
    savePrompt(type: PromptType, text: string) {
      const { [type]: _former, ...others } = chosen().prompts ?? {};
      choose({ prompts: isPromptPresent(text) ? { ...others, [type]: text } : others });
    },

    defaultMailbox: () => chosen().default_mailbox,
    setDefaultMailbox: (id: number) => choose({ default_mailbox: id }),
  };
}
