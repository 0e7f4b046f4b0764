import type { ComponentProps } from "react";
import { useSettings } from "../core/data/settings";
import { Failed } from "../core/kit/states";
import { SettingsSection } from "./settings-card";

/** The section of a page that shows stored settings. Controls without them would do nothing. */
export function StoredSettingsSection({
  title,
  description,
  ...rest
}: ComponentProps<typeof SettingsSection>) {
  const { data, error, refetch } = useSettings();
  if (data || !error) return <SettingsSection title={title} description={description} {...rest} />;
  return (
    <SettingsSection title={title} description={description}>
      <Failed onRetry={refetch}>{error.message}</Failed>
    </SettingsSection>
  );
}
