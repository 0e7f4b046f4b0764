/*
 * Draws an account's row in the sidebar, which leads to its inbox, and below it the folders and
 * labels. Whether the tree is open is decided by the parent, and the toggle only passes the wish
 * on. A collapsed sidebar reduces all this to the avatar.
 */
import type { MailConnection } from "common/webmail";
import { useFolder } from "../core/data/thread-list";
import { accountFolders } from "../core/folders";
import { SidebarRow, useSidebar } from "../core/kit/sidebar";
import { AccountAvatar } from "../frame/AccountAvatar";
import { accountName } from "../frame/accounts";
import { ExpandToggle } from "./ExpandToggle";
import { AccountLabelsSection } from "./labels/AccountLabelsSection";
import { MailboxButton } from "./MailboxButton";

interface AccountTreeProps {
  account: MailConnection;
  /**
   * AccountNavigation passes false for every account while the unified view is shown, so no
   * mailbox is marked then.
   */
  isActive: boolean;
  isDisconnected: boolean;
  isOpen: boolean;
  onToggle(isOpen: boolean): void;
}

/** One mailbox with its folders and labels. */
export function AccountTree({ account, isActive, isDisconnected, isOpen, onToggle }: AccountTreeProps) {
  // When collapsed, the visible name, address and reconnect mark are left out; the button's
  // `title` and `aria-label` still tell which mailbox it is.
  const { isCollapsed } = useSidebar();
  // This is only a folder id, with no account in it. A folder button therefore also asks for
  // `isActive`; otherwise the inbox of every open account would be marked as current at the same
  // time.
  const shownFolder = useFolder();
  const { id, email } = account;
  // Collapsing the sidebar hides the folders without touching `isOpen`, so the trees that were
  // open are open again once it is expanded.
  const showsFolders = isOpen && !isCollapsed;
  return (
    <div className="mb-0.5">
      {/* Where the folders show, the current one of them carries the tint. */}
      <SidebarRow data-active={isActive} className={showsFolders ? "not-hover:bg-transparent" : undefined}>
        {!isCollapsed && <ExpandToggle subject={` ${email} 文件夹`} isOpen={isOpen} onToggle={onToggle} />}
        <MailboxButton
          to={[id, "inbox"]}
          title={email}
          aria-label={`查看 ${email}`}
          isActive={isActive}
          className={isCollapsed ? "px-1" : "py-1"}
        >
          <AccountAvatar account={account} />
          {!isCollapsed && (
            <>
              <span className="min-w-0 flex-1">
                <strong className="block truncate font-medium">{accountName(account)}</strong>
                <small className="block truncate font-normal text-faint text-xs">{email}</small>
              </span>
              {isDisconnected && (
                <span
                  title="需要重新连接"
                  className="size-4 shrink-0 rounded-full bg-warning-soft text-center font-semibold text-warning text-xs"
                >
                  !
                </span>
              )}
            </>
          )}
        </MailboxButton>
      </SidebarRow>
      {showsFolders && (
        <div className="mt-0.5 mb-2 pl-5 max-md:pl-10">
          {accountFolders.map((folder) => (
            <SidebarRow key={folder.id}>
              <MailboxButton
                to={[id, folder.id]}
                aria-label={`${email} ${folder.label}`}
                isActive={isActive && shownFolder === folder.id}
              >
                <folder.icon />
                <span className="truncate">{folder.label}</span>
              </MailboxButton>
            </SidebarRow>
          ))}
          <AccountLabelsSection account={account} />
        </div>
      )}
    </div>
  );
}
