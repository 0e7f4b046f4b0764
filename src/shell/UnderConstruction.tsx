import type { LucideIcon } from "lucide-react";
import { Link } from "react-router";

interface UnderConstructionProps {
  label: string;
  icon: LucideIcon;
  /** Where to go on from a page that stands outside the workspace. */
  wayOut?: string;
}

/** Stands where a page will be. */
export const UnderConstruction = ({ label, icon: Icon, wayOut }: UnderConstructionProps) => (
  <div className="flex h-full flex-col items-center justify-center gap-3 px-6 text-center">
    <Icon size={28} strokeWidth={1.5} className="text-faint" />
    <h1 className="font-medium text-lg">{label}还在建设中</h1>
    {wayOut && (
      <Link to={wayOut} className="text-accent text-sm hover:underline">
        返回工作台
      </Link>
    )}
  </div>
);
