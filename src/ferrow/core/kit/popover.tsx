/*
 * Wraps Radix's popover, whose content is drawn in a portal.
 */
import { Popover as Panel } from "radix-ui";
import type { ComponentProps } from "react";
import { classes } from "@/core/ui/classes";
import { unlessComposing } from "./layers";

export const Popover = Panel.Root;
export const PopoverTrigger = Panel.Trigger;
export const PopoverAnchor = Panel.Anchor;
export const PopoverClose = Panel.Close;

/**
 * Offset and padding are defaults that a caller may replace. The Escape handler and the class come
 * after the spread and build on the caller's, so neither side is lost.
 */
export const PopoverContent = (props: ComponentProps<typeof Panel.Content>) => (
  <Panel.Portal>
    <Panel.Content
      data-popover
      sideOffset={4}
      collisionPadding={8}
      {...props}
      onEscapeKeyDown={unlessComposing(props.onEscapeKeyDown)}
      className={classes("mail-floating mail-popover", props.className)}
    />
  </Panel.Portal>
);
