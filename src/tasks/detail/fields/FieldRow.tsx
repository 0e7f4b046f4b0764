import type { ReactNode } from "react";

export const FieldRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex min-h-12 items-center gap-1 text-sm max-md:text-base">
    <span className="flex-1 text-muted">{label}</span>
    {children}
  </div>
);
