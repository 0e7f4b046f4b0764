/*
 * Draws an icon in a tinted square beside a title and its line of description; the icon comes as a
 * component and is renamed with a capital, which JSX needs to render it.
 */
import type { LucideIcon } from "lucide-react";

interface SettingsBlockHeaderProps {
  icon: LucideIcon;
  title: string;
  desc: string;
}

export const SettingsBlockHeader = ({ icon: Icon, title, desc }: SettingsBlockHeaderProps) => (
  <header className="flex items-center gap-3">
    <span className="flex size-8 shrink-0 items-center justify-center rounded-md bg-accent-soft text-accent">
      <Icon size={16} strokeWidth={1.75} />
    </span>
    <div className="min-w-0">
      <h3 className="font-semibold text-lg">{title}</h3>
      <p className="text-muted text-sm">{desc}</p>
    </div>
  </header>
);
