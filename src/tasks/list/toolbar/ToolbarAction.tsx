import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import { classes, ManagementAction } from "@/core/ui";

interface ToolbarActionProps extends Omit<ComponentProps<typeof ManagementAction>, "children"> {
  icon: LucideIcon;
  /** Shown in place of a label that is too long. */
  text?: string;
  /** It is one of many: its name stands below the icon on phones, and is left out where a wider bar has no room. */
  crowded?: boolean;
}

/** An action with its name beside the icon. */
export const ToolbarAction = ({
  icon: Icon,
  label,
  text,
  crowded,
  className,
  ...rest
}: ToolbarActionProps) => (
  <ManagementAction
    {...rest}
    label={label}
    className={classes(
      "w-auto! whitespace-nowrap text-sm",
      crowded
        ? "min-w-0 max-md:flex-1 max-md:flex-col max-md:gap-0.5 max-md:text-[11px]/3 md:@max-xl:flex-1 md:@xl:gap-1 md:@xl:px-2"
        : "gap-2 px-2 max-md:gap-1.5 max-md:px-2.5",
      className,
    )}
  >
    <Icon size={16} strokeWidth={1.75} className="shrink-0" />
    <span className={crowded ? "md:@max-xl:hidden" : undefined}>{text ?? label}</span>
  </ManagementAction>
);
