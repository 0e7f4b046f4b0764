import { Command as Menu } from "cmdk";
import type { LucideIcon } from "lucide-react";
import type { ComponentProps, ReactElement } from "react";
import { styled } from "./styled";

/** Shows the items that it is given, in their order: which of them match the input is the caller's rule. */
export const Command = (props: ComponentProps<typeof Menu>) => (
  <Menu shouldFilter={false} vimBindings={false} {...props} className="flex min-h-0 flex-col outline-none" />
);

export const CommandInput = Menu.Input;
export const CommandList = styled(Menu.List, "mail-command-list");
export const CommandEmpty = styled(Menu.Empty, "px-4 py-8 text-center text-muted text-sm");

/** Nothing while it has no items. */
export const CommandGroup = ({ heading, children }: { heading: string; children: ReactElement[] }) =>
  children.length > 0 && (
    <Menu.Group heading={heading} className="mail-command-group">
      {children}
    </Menu.Group>
  );

type ItemProps = ComponentProps<typeof Menu.Item> & {
  /** Unique in its menu. */ value: string;
  icon?: LucideIcon;
};

export const CommandItem = ({ icon: Icon, children, ...rest }: ItemProps) => (
  <Menu.Item {...rest} className="mail-command-item">
    {Icon && <Icon />}
    {children}
  </Menu.Item>
);
