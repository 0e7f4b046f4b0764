// biome-ignore-all lint/correctness/noComponentHookFactories: each set is made once, when the module loads
import { Check, ChevronRight, Circle } from "lucide-react";
import { ContextMenu as Context, DropdownMenu as Dropdown } from "radix-ui";
import { type ComponentProps, useRef } from "react";
import { classes } from "@/core/ui/classes";
import { styled } from "./styled";

type Parts = Omit<typeof Dropdown, "Root" | "Trigger">;
type Props<Name extends "Content" | "SubContent" | "SubTrigger" | "CheckboxItem" | "RadioItem"> =
  ComponentProps<Parts[Name]>;

/** Both kinds of menu have the same pieces and the same look. An item with `data-inset` leaves room for a mark. */
function menuPieces(parts: Parts) {
  const panel = (className?: string) => ({
    "data-popover": true,
    collisionPadding: 8,
    className: classes("mail-floating mail-menu", className),
  });
  const item = (className?: string) => classes("mail-menu-item", className);
  return {
    Group: parts.Group,
    RadioGroup: parts.RadioGroup,
    Sub: parts.Sub,
    Item: styled(parts.Item, "mail-menu-item"),
    Label: styled(parts.Label, "mail-menu-label"),
    Separator: styled(parts.Separator, "my-1 h-px bg-line"),
    Shortcut: styled("span", "ml-auto pl-4 text-faint text-xs"),
    Content: ({ className, ...rest }: Props<"Content">) => (
      <parts.Portal>
        <parts.Content sideOffset={4} {...panel(className)} {...rest} />
      </parts.Portal>
    ),
    SubContent: ({ className, ...rest }: Props<"SubContent">) => (
      <parts.Portal>
        <parts.SubContent {...panel(className)} {...rest} />
      </parts.Portal>
    ),
    SubTrigger: ({ className, children, ...rest }: Props<"SubTrigger">) => (
      <parts.SubTrigger {...rest} className={item(className)}>
        {children}
        <ChevronRight className="ml-auto" />
      </parts.SubTrigger>
    ),
    CheckboxItem: ({ className, children, ...rest }: Props<"CheckboxItem">) => (
      <parts.CheckboxItem data-inset {...rest} className={item(className)}>
        <parts.ItemIndicator className="absolute left-2">
          <Check />
        </parts.ItemIndicator>
        {children}
      </parts.CheckboxItem>
    ),
    RadioItem: ({ className, children, ...rest }: Props<"RadioItem">) => (
      <parts.RadioItem data-inset {...rest} className={item(className)}>
        <parts.ItemIndicator className="absolute left-3">
          <Circle className="size-2 fill-current" />
        </parts.ItemIndicator>
        {children}
      </parts.RadioItem>
    ),
  };
}

/**
 * For an item that opens something with fields: only once the menu has given the focus back, so that it returns there in
 * the end. `onCloseAutoFocus` belongs to the menu's content.
 */
export function useAfterMenu() {
  const chosen = useRef<() => void>(undefined);
  return {
    afterMenu(act: () => void) {
      chosen.current = act;
    },
    onCloseAutoFocus() {
      chosen.current?.();
      chosen.current = undefined;
    },
  };
}

export const DropdownMenu = { Root: Dropdown.Root, Trigger: Dropdown.Trigger, ...menuPieces(Dropdown) };

export const ContextMenu = {
  Root: Context.Root,
  Trigger: Context.Trigger,
  // It takes the same properties, but for the side, which the pointer decides.
  ...menuPieces(Context as unknown as Parts),
};
