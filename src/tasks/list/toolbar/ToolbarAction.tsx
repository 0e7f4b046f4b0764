import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import { classes, ManagementAction } from "@/core/ui";

interface ToolbarActionProps extends Omit<ComponentProps<typeof ManagementAction>, "children"> {
  icon: LucideIcon;
}

/** An action with its name beside the icon, as far as the toolbar has room for it. */
export const ToolbarAction = ({ icon: Icon, label, className, ...rest }: ToolbarActionProps) => (
  <ManagementAction
    {...rest}
    label={label}
    className={classes("max-md:min-w-8 max-md:shrink @xl:w-auto @xl:gap-1.5 @xl:px-2", className)}
  >
    <Icon size={16} strokeWidth={1.75} className="shrink-0" />
    <span className="@max-xl:hidden whitespace-nowrap text-sm">{label}</span>
  </ManagementAction>
);
