import type { LucideIcon } from "lucide-react";
import { MenuItem } from "@/core/ui";
import { useCloudNotesStore } from "../state/CloudNotesProvider";

interface CloudNoteMenuItemProps {
  icon: LucideIcon;
  label: string;
  action(): void;
  /** A count; none is shown for 0. */
  detail?: number;
  disabled?: boolean;
  danger?: boolean;
}

/** A command for the open note. It closes the menu or the sheet that it stands in. */
export function CloudNoteMenuItem({ icon: Icon, label, action, detail, ...rest }: CloudNoteMenuItemProps) {
  const { setState } = useCloudNotesStore();
  return (
    <MenuItem
      {...rest}
      icon={<Icon size={15} />}
      hint={detail || undefined}
      onSelect={() => {
        setState({ moreMenuOpen: false, mobileActionsOpen: false });
        action();
      }}
    >
      {label}
    </MenuItem>
  );
}
