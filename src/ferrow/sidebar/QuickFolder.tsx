/*
 * Shows one folder as a row for all mailboxes, which unfolds into a row for each account. Both
 * kinds go through MailboxButton, the upper one with "all" in place of an account id.
 */
import type { MailConnection } from "common/webmail";
import { useState } from "react";
import type { Folder } from "../core/folders";
import { SidebarRow, useSidebar } from "../core/kit/sidebar";
import { AccountAvatar } from "../frame/AccountAvatar";
import { accountName } from "../frame/accounts";
import { ExpandToggle } from "./ExpandToggle";
import { MailboxButton } from "./MailboxButton";

interface QuickFolderProps {
  folder: Folder;
  accounts: MailConnection[];
  /**
   * Marks the upper row alone; the rows of the accounts are never shown as active.
   */
  isCurrent: boolean;
}

/** One folder over all mailboxes, and below it the same folder of each. */
export function QuickFolder({ folder, accounts, isCurrent }: QuickFolderProps) {
  const { isCollapsed } = useSidebar();
  // Collapsing the sidebar hides the account rows without changing this, so they are back once it
  // is widened.
  const [isOpen, setOpen] = useState(false);
  // The account rows show just the account's name, so their aria-label adds the folder to tell
  // them from the same accounts under another folder.
  return (
    <>
      <SidebarRow>
        {!isCollapsed && <ExpandToggle subject={folder.label} isOpen={isOpen} onToggle={setOpen} />}
        <MailboxButton to={["all", folder.id]} title={folder.label} isActive={isCurrent}>
          <folder.icon />
          {!isCollapsed && <span className="truncate">{folder.label}</span>}
        </MailboxButton>
      </SidebarRow>
      {isOpen &&
        !isCollapsed &&
        accounts.map((account) => (
          <SidebarRow key={account.id}>
            <MailboxButton
              to={[account.id, folder.id]}
              aria-label={`${folder.label} · ${account.email}`}
              title={account.email}
              className="pl-12 max-md:pl-17"
            >
              <AccountAvatar account={account} className="size-4 rounded-sm text-[10px]" />
              <span className="truncate">{accountName(account)}</span>
            </MailboxButton>
          </SidebarRow>
        ))}
    </>
  );
}
