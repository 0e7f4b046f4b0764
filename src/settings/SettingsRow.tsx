import type { ReactNode } from "react";

interface SettingsRowProps {
  title: string;
  desc?: string;
  /** The control. On a phone it drops under the text, unless it is as small as a switch. */
  children?: ReactNode;
}

export const SettingsRow = ({ title, desc, children }: SettingsRowProps) => (
  <div className="flex flex-wrap items-center justify-end gap-x-4 gap-y-2 border-line px-4 py-3 not-first:border-t">
    <div className="min-w-0 flex-1 basis-52">
      <p className="font-medium">{title}</p>
      {desc && <p className="text-muted text-sm">{desc}</p>}
    </div>
    {children}
  </div>
);
