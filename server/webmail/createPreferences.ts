import { isPromptPresent, type PromptType } from "common/webmail";
import { defaultUserSettings, type UserSettings } from "common/webmail-settings";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";
import { onePerOwner } from "../core/onePerOwner";
import { mailEngine } from "../mail";

interface Chosen {
  settings?: Partial<UserSettings>;
  prompts?: Partial<Record<PromptType, string>>;
  default_mailbox?: number;
}

const PREFERENCES = defineKind<Chosen & Stored>("webmail-preferences");

/** Who has chosen nothing yet reads Chinese, and lives where this machine stands. */
const defaults = (): UserSettings => ({
  ...defaultUserSettings,
  language: "zh_CN",
  timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
});

/** What one user has chosen in the mail client. */
export function createPreferences(backend: Backend, owner: number) {
  const record = onePerOwner(backend.data.collection(PREFERENCES), {});
  const chosen = (): Chosen => record.read(owner);
  const choose = (patch: Chosen) => record.change(owner, patch);

  /** The user's other windows show it too. */
  function chooseForAll(patch: Chosen) {
    choose(patch);
    mailEngine(backend).changed(owner);
  }

  return {
    settings: (): UserSettings => ({ ...defaults(), ...chosen().settings }),
    /** Each given field is replaced whole. */
    saveSettings: (fields: Partial<UserSettings>) =>
      chooseForAll({ settings: { ...chosen().settings, ...fields } }),

    /** Those that the user has written. */
    prompts: () => chosen().prompts ?? {},
    savePrompt(type: PromptType, text: string) {
      const { [type]: _former, ...others } = chosen().prompts ?? {};
      chooseForAll({ prompts: isPromptPresent(text) ? { ...others, [type]: text } : others });
    },

    defaultMailbox: () => chosen().default_mailbox,
    setDefaultMailbox: (id: number) => choose({ default_mailbox: id }),
  };
}
