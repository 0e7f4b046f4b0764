import type { LucideIcon } from "lucide-react";

/** Stands where a page will be. */
export const UnderConstruction = ({ label, icon: Icon }: { label: string; icon: LucideIcon }) => (
  <div className="flex h-full flex-col items-center justify-center gap-3 px-6 text-center">
    <Icon size={28} strokeWidth={1.5} className="text-faint" />
    <h1 className="font-medium text-lg [text-autospace:normal]">{label}还在建设中</h1>
  </div>
);
