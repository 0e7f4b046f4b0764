/*
 * Small pieces for display without state of their own: badges, rules, placeholders, scroll areas
 * and key caps.
 */
import { Separator as Rule } from "radix-ui";
import type { ComponentProps } from "react";
import { classes } from "@/core/ui/classes";
import { styled } from "./styled";

export type CategoryVariant = "important" | "promotions" | "personal" | "updates" | "forums";
type BadgeVariant = "default" | "secondary" | "destructive" | "outline" | CategoryVariant;

type BadgeProps = ComponentProps<"span"> & { variant?: BadgeVariant };

/**
 * The variant becomes a data attribute, so a new one needs an entry in the type and a matching
 * style, but no code here.
 */
export const Badge = ({ variant = "default", className, ...rest }: BadgeProps) => (
  <span {...rest} data-variant={variant} className={classes("mail-badge", className)} />
);

/**
 * `decorative` hides the line from assistive technology. It stands before the spread, so a caller
 * can pass false for a line that really divides content.
 */
export const Separator = (props: ComponentProps<typeof Rule.Root>) => (
  <Rule.Root decorative {...props} className={classes("mail-separator", props.className)} />
);

export const Skeleton = styled("div", "mail-skeleton");
export const ScrollArea = styled("div", "mail-scroll-area");
export const KeyCap = styled("kbd", "mail-key");
