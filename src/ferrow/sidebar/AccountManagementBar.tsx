/*
 * A toolbar with a button that opens the dialog for connecting a mailbox and one that goes to the
 * accounts page. Its buttons stand in a column when the sidebar is collapsed, unless `expanded` is
 * set.
 */
import { Plus, Settings } from "lucide-react";
import { useNavigate } from "react-router";
import { ConnectMailboxDialog } from "../connect/ConnectMailboxDialog";
import { IconButton } from "../core/kit/Button";
import { useSidebar } from "../core/kit/sidebar";
import { ACCOUNTS_PATH, useMailAccounts } from "../frame/accounts";

/** `expanded` keeps its full form where no sidebar is around it. */
export function AccountManagementBar({ expanded = false }) {
  const navigate = useNavigate();
  const { isCollapsed, setOpenMobile } = useSidebar();
  // Without an accounts context this is undefined, which leaves both buttons enabled.
  const busy = useMailAccounts()?.busy;

  // Closes the mobile form of the sidebar along with the move to the accounts page.
  function manage() {
    setOpenMobile(false);
    navigate(ACCOUNTS_PATH);
  }

  return (
    <div
      role="toolbar"
      aria-label="邮箱管理"
      data-collapsed={isCollapsed && !expanded}
      className="flex flex-1 gap-1 data-[collapsed=true]:flex-col"
    >
      <ConnectMailboxDialog>
        <IconButton label="添加邮箱" disabled={busy}>
          <Plus />
        </IconButton>
      </ConnectMailboxDialog>
      <IconButton label="账号管理" title="管理所有邮箱账号" disabled={busy} onClick={manage}>
        <Settings />
      </IconButton>
    </div>
  );
}
