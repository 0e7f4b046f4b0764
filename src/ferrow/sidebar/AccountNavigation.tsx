/*
 * Lists the unified folders and, below them, a tree for each mailbox. Accounts and the active id
 * come from the accounts context, while the list of open trees is kept here and changed through
 * each tree's onToggle, so several can be open at once.
 */
import { useState } from "react";
import { useAddressKey } from "../core/address";
import { unifiedFolders } from "../core/folders";
import { SidebarHeading, useSidebar } from "../core/kit/sidebar";
import { useMailAccounts } from "../frame/accounts";
import { AccountTree } from "./AccountTree";
import { QuickFolder } from "./QuickFolder";

export function AccountNavigation() {
  const context = useMailAccounts();
  const { isCollapsed } = useSidebar();
  const unifiedFolder = useAddressKey("folder") ?? "inbox";
  // Undefined means that nothing has been chosen yet; an empty array means that the user closed
  // every tree, and must not be filled again. Filling it during render makes React render again at
  // once, and the `!chosen` check stops that from repeating.
  const [chosen, setChosen] = useState<string[]>();
  if (!context) return null;

  const { accounts, activeId, unified, disconnectedIds } = context;
  // The active mailbox may become known a moment after the list.
  if (!chosen && activeId) setChosen([activeId]);
  // With accounts a and b and no active id, a is open. Toggling builds on this list, so opening b
  // then gives [a, b] and does not close a.
  const expanded = chosen ?? accounts.slice(0, 1).map(({ id }) => id);

  return (
    <nav aria-label="邮箱账号">
      {!isCollapsed && <SidebarHeading>快捷文件夹</SidebarHeading>}
      {unifiedFolders.map((folder) => (
        <QuickFolder
          key={folder.id}
          folder={folder}
          accounts={accounts}
          isCurrent={unified && unifiedFolder === folder.id}
        />
      ))}
      <div className="mt-3">
        {!isCollapsed && <SidebarHeading>邮箱 · {accounts.length}</SidebarHeading>}
        {accounts.map((account) => (
          <AccountTree
            key={account.id}
            account={account}
            isActive={!unified && account.id === activeId}
            isDisconnected={disconnectedIds.includes(account.id)}
            isOpen={expanded.includes(account.id)}
            onToggle={(isOpen) =>
              setChosen(isOpen ? [...expanded, account.id] : expanded.filter((id) => id !== account.id))
            }
          />
        ))}
      </div>
    </nav>
  );
}
