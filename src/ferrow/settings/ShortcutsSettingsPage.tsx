/*
 * Shows the keyboard shortcuts by scope, for reading only. The rows come straight from
 * `shortcutTable`, so a change there shows up here without further work.
 */
import { groupBy } from "common/groupBy";
import { KeyCap } from "../core/kit/display";
import { formatShortcutKeys } from "../keys/key-names";
import { shortcutTable } from "../keys/shortcutTable";
import { messages } from "../locales";
import { useMailCategories } from "../mail/categories/useMailCategories";
import { SettingsGroup, SettingsSection } from "./settings-card";
import { shortcutLabel } from "./shortcutLabel";

/**
 * Grouped once when the module loads, as the table does not depend on any render. The spread turns
 * the groups into pairs of scope and shortcuts.
 */
const SCOPES = [...groupBy(shortcutTable, ({ scope }) => scope)];

export function ShortcutsSettingsPage() {
  // Handed to `shortcutLabel` with each action, so labels can follow the user's categories.
  const categories = useMailCategories();
  // A scope written as a-b is shown as a b. The action is the key of a row and the cap that of a
  // key, so neither may repeat within its own list.
  return (
    <SettingsSection
      title={messages["pages.settings.shortcuts.title"]()}
      description={messages["pages.settings.shortcuts.description"]()}
    >
      {SCOPES.map(([scope, shortcuts]) => (
        <div key={scope}>
          <h3 className="mb-2 font-medium text-faint text-xs uppercase tracking-wide">
            {scope.replaceAll("-", " ")}
          </h3>
          <SettingsGroup role="list">
            {shortcuts.map(({ action, keys }) => (
              <li key={action} className="mail-settings-row gap-1 py-2">
                <span className="flex-1 truncate">{shortcutLabel(action, categories)}</span>
                {formatShortcutKeys(keys).map((cap) => (
                  <KeyCap key={cap} className="h-6 min-w-6 bg-hover px-1.5 font-mono text-muted">
                    {cap}
                  </KeyCap>
                ))}
              </li>
            ))}
          </SettingsGroup>
        </div>
      ))}
    </SettingsSection>
  );
}
