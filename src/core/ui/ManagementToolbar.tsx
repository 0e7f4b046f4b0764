import type { ReactNode } from "react";
import { IconButton, type IconButtonProps } from "./Button";
import { classes } from "./classes";

interface ManagementToolbarProps {
  label: string;
  children: ReactNode;
  className?: string;
}

export const ManagementToolbar = ({ label, children, className }: ManagementToolbarProps) => (
  <div role="toolbar" aria-label={label} className={classes("management-toolbar", className)}>
    {children}
  </div>
);

export const ManagementAction = ({ className, ...rest }: IconButtonProps) => (
  <IconButton {...rest} className={classes("management-action", className)} />
);
