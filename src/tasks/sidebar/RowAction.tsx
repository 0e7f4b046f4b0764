import type { LucideIcon } from "lucide-react";
import { IconButton } from "@/core/ui";

interface RowActionProps {
  icon: LucideIcon;
  label: string;
  title?: string;
  onClick(): void;
}

export const RowAction = ({ icon: Icon, ...rest }: RowActionProps) => (
  <IconButton size="sm" {...rest}>
    <Icon size={14} />
  </IconButton>
);
