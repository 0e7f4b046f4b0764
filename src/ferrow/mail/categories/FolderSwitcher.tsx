/*
 * Shows the current folder on a button and opens a menu that leads to the folders of the mail
 * navigation. Button and menu read the same flat list, taken once from the navigation config when
 * the module loads.
 */
import { ChevronDown } from "lucide-react";
import { useNavigate } from "react-router";
import { Button } from "../../core/kit/Button";
import { DropdownMenu } from "../../core/kit/menus";
import { navigationConfig } from "../../core/navigation";

const ITEMS = navigationConfig.mail.sections.flatMap(({ items }) => items);

/**
 * The whole URL has to match, so "inbox" finds only "/mail/inbox". Without a match the result is
 * undefined and the button shows the bare folder name with no icon.
 */
export const navigationItemOf = (folder: string) => ITEMS.find(({ url }) => url === `/mail/${folder}`);

export function FolderSwitcher({ folder }: { folder: string }) {
  const navigate = useNavigate();
  const current = navigationItemOf(folder);
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <Button variant="ghost" size="xs" className="px-2">
          {current && <current.icon />}
          {current?.title ?? folder}
          <ChevronDown />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        {ITEMS.map(({ url, title, icon: Icon }) => (
          <DropdownMenu.Item key={url} onSelect={() => navigate(url)}>
            <Icon />
            {title}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
