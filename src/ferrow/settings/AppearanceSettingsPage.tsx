/*
 * Shows the colour theme choice and stores it on submit. A pick goes to `revealTheme`, which
 * applies it at once, with an animated reveal where the browser can do one and the look really
 * changes. The form reads the theme back from `useTheme`, so submitting saves whatever is applied
 * at that moment.
 */
import type { ColorTheme } from "common/webmail-settings";
import { Laptop, Moon, Sun } from "lucide-react";
import { RadioGroup } from "radix-ui";
import type { SyntheticEvent } from "react";
import { flushSync } from "react-dom";
import { useSettings } from "../core/data/settings";
import { currentTheme, setTheme, useTheme } from "../core/theme";
import { messages, textsUnder } from "../locales";
import { SaveButton } from "./form-rows";
import { StoredSettingsSection } from "./StoredSettingsSection";
import { useSaveSettings } from "./saving";
import { SettingsGroup } from "./settings-card";

const text = textsUnder("pages.settings.appearance");

const THEMES = [
  ["light", Sun],
  ["dark", Moon],
  ["system", Laptop],
] as const;

async function revealTheme(theme: ColorTheme) {
  const { systemTheme, resolvedTheme } = currentTheme();
  // "system" is a choice, not a look, so it is resolved first. On a dark device with the light
  // theme showing, "system" gives "dark", which differs from `resolvedTheme`, and the change is
  // animated.
  const look = theme === "system" ? systemTheme : theme;
  // The choice is set even if nothing will look different: going from "dark" to "system" on a dark
  // device changes the choice but not the page, so there is nothing to animate.
  if (!document.startViewTransition || look === resolvedTheme) return setTheme(theme);
  const { style } = document.documentElement;
  // The name has to be on the root before the transition starts, as the browser captures the old
  // look under it.
  style.viewTransitionName = "theme-transition";
  // React would otherwise render later. The browser captures the new look once the callback is
  // done, so the new theme must be in the DOM by then.
  const { ready, finished } = document.startViewTransition(() => flushSync(() => setTheme(theme)));
  // A transition that is cut short has still set the theme.
  await Promise.allSettled([ready, finished]);
  style.viewTransitionName = "";
}

export function AppearanceSettingsPage() {
  const { isPending } = useSettings();
  const { theme } = useTheme();
  const { save, isSaving } = useSaveSettings();
  // Must stay below the hooks, which have to run on every render.
  if (isPending) return null;

  function submit(event: SyntheticEvent) {
    event.preventDefault();
    save(() => ({ colorTheme: theme }));
  }

  return (
    <StoredSettingsSection
      title={text("title")}
      description={text("description")}
      footer={<SaveButton form="appearance-form" isSaving={isSaving} />}
    >
      <form id="appearance-form" onSubmit={submit}>
        <SettingsGroup>
          <div data-stacks className="mail-settings-row justify-between">
            <span className="mail-settings-title">{text("theme")}</span>
            <RadioGroup.Root
              aria-label={text("theme")}
              value={theme}
              onValueChange={revealTheme}
              data-look="bar"
              className="kit-tabs relative"
            >
              {THEMES.map(([value, Icon]) => (
                <RadioGroup.Item
                  key={value}
                  value={value}
                  className="px-3 aria-checked:bg-raised aria-checked:text-ink aria-checked:shadow-xs dark:aria-checked:bg-line-strong"
                >
                  <Icon className="size-3.5 shrink-0" />
                  {messages[`common.themes.${value}`]()}
                </RadioGroup.Item>
              ))}
            </RadioGroup.Root>
          </div>
        </SettingsGroup>
      </form>
    </StoredSettingsSection>
  );
}
