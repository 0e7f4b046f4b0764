/*
 * Gives the blocks of the mail settings a common loading card and load error.
 */
import { Notice } from "@/core/ui";
import { SettingsGroupCard } from "../SettingsGroupCard";

export const LoadingCard = () => (
  <SettingsGroupCard>
    <p role="status" className="px-4 py-8 text-center text-faint text-sm">
      加载中...
    </p>
  </SettingsGroupCard>
);

/**
 * The props match a load's own fields, so callers can spread the whole load into it.
 */
export const LoadFailure = ({ error, reload }: { error: string; reload(): void }) =>
  error && (
    <Notice tone="danger" className="mx-4 mb-3" onRetry={reload}>
      {error}
    </Notice>
  );
