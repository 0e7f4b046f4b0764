import type { ReactNode } from "react";
import { useTheme } from "@/core/theme";
import { Button, Notice } from "@/core/ui";
import { SettingsGroupCard } from "../SettingsGroupCard";

interface TitledCardProps {
  title: string;
  /** At the end of the title's line. */
  aside?: ReactNode;
  children: ReactNode;
}

export const TitledCard = ({ title, aside, children }: TitledCardProps) => (
  <SettingsGroupCard darkMode={useTheme().darkMode}>
    <section aria-label={title}>
      <header className="flex min-h-12 items-center justify-between gap-2 px-4">
        <h3 className="font-semibold">{title}</h3>
        {aside}
      </header>
      {children}
    </section>
  </SettingsGroupCard>
);

export const LoadingCard = () => (
  <SettingsGroupCard darkMode={useTheme().darkMode}>
    <p role="status" className="px-4 py-8 text-center text-faint text-sm">
      加载中...
    </p>
  </SettingsGroupCard>
);

export const LoadFailure = ({ error, reload }: { error: string; reload(): void }) =>
  error && (
    <Notice
      tone="danger"
      className="mx-4 mb-3"
      action={
        <Button size="sm" onClick={reload}>
          重试
        </Button>
      }
    >
      {error}
    </Notice>
  );
