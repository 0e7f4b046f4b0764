/*
 * Radix tooltip parts for the app: provider, root and trigger pass through unchanged, while the
 * content gets a portal, a variant and the shared classes.
 */
import { Tooltip as Tip } from "radix-ui";
import type { ComponentProps } from "react";
import { classes } from "@/core/ui/classes";
import type { CategoryVariant } from "./display";

export const TooltipProvider = Tip.Provider;
export const Tooltip = Tip.Root;
export const TooltipTrigger = Tip.Trigger;

type ContentProps = ComponentProps<typeof Tip.Content> & {
  variant?: "default" | "destructive" | "outline" | "sidebar" | CategoryVariant;
};

/**
 * The offsets stand before the spread, so a caller can replace them; the variant and merged
 * classes stand after it.
 */
export const TooltipContent = ({ variant = "default", className, ...rest }: ContentProps) => (
  <Tip.Portal>
    <Tip.Content
      sideOffset={4}
      collisionPadding={8}
      {...rest}
      data-variant={variant}
      className={classes("mail-floating mail-tooltip", className)}
    />
  </Tip.Portal>
);
