/*
 * Small icon button for a row, whose click handler is wrapped in firstClickOnly; label and title
 * pass through to IconButton unchanged.
 */
import type { LucideIcon } from "lucide-react";
import { IconButton } from "@/core/ui";
import { firstClickOnly } from "../list/firstClickOnly";

interface RowActionProps {
  icon: LucideIcon;
  label: string;
  title?: string;
  onClick(): void;
}

export const RowAction = ({ icon: Icon, onClick, ...rest }: RowActionProps) => (
  <IconButton size="sm" {...rest} onClick={firstClickOnly(onClick)}>
    <Icon size={14} />
  </IconButton>
);
