import type { ConnectionList } from "common/webmail";
import { type ReactNode, useMemo, useState } from "react";
import { useLocation } from "react-router";
import { classes } from "@/core/ui/classes";
import { isComposeOpen, useFromAddress } from "../core/address";
import { useConnections } from "../core/data/connections";
import { SidebarFooter } from "../core/kit/sidebar";
import { useSession } from "../core/rpc/session";
import { AccountManagementBar } from "../sidebar/AccountManagementBar";
import { AppSidebar } from "../sidebar/AppSidebar";
import { useAccountOrder } from "./account-order";
import { ACCOUNTS_PATH, MailAccountsContext } from "./accounts";
import { ModuleHeader } from "./ModuleHeader";
import { UNIFIED_PATH } from "./switchTarget";
import { MailToolbarSlotContext } from "./toolbar-slot";
import { useSwitchMailbox } from "./useSwitchMailbox";

const NO_CONNECTIONS: ConnectionList = { connections: [], disconnectedIds: [] };

/** The header and the sidebar that stay around every page, and the accounts that all of them read. */
export function MailModuleLayout({ children }: { children: ReactNode }) {
  const { pathname } = useLocation();
  const {
    data: { connections, disconnectedIds } = NO_CONNECTIONS,
    isPending,
    error,
    refetch,
  } = useConnections();
  const { ordered, moveAccount } = useAccountOrder(connections, useSession().data?.user?.id ?? "guest");
  const { switchMailbox, isSwitching, activeId } = useSwitchMailbox();
  const busy = useFromAddress(isComposeOpen) || isSwitching;
  const unified = pathname === UNIFIED_PATH;
  const [slot, setSlot] = useState<HTMLElement | null>(null);

  const accounts = useMemo(
    () => ({
      accounts: ordered,
      activeId,
      unified,
      busy,
      loading: isPending,
      error: error?.message,
      retry: () => void refetch(),
      disconnectedIds,
      switchMailbox,
      moveAccount,
    }),
    [
      ordered,
      activeId,
      unified,
      busy,
      isPending,
      error,
      refetch,
      disconnectedIds,
      switchMailbox,
      moveAccount,
    ],
  );

  return (
    <MailAccountsContext value={accounts}>
      <div className="flex h-full flex-col">
        <ModuleHeader accounts={accounts} isSwitching={isSwitching} slotRef={setSlot} />
        <div className="flex min-h-0 flex-1">
          {ordered.length > 0 && <AppSidebar />}
          <main
            className={classes(
              "min-w-0 flex-1",
              pathname === ACCOUNTS_PATH ? "overflow-y-auto" : "overflow-clip",
            )}
          >
            <MailToolbarSlotContext value={slot}>{children}</MailToolbarSlotContext>
          </main>
        </div>
        {ordered.length === 0 && !isPending && (
          <SidebarFooter>
            <AccountManagementBar expanded />
          </SidebarFooter>
        )}
      </div>
    </MailAccountsContext>
  );
}
